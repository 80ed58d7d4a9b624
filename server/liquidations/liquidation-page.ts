/** Returns a page of single liquidations: the newest first, or those after a given id, the oldest first. */
import { HOUR } from '../../src/foundation/time/durations';
import type { LiquidationFilter, Liquidation } from './liquidation';
import type { LiquidationStore } from './record/liquidation-store';
import { RecordedLiquidationSearch, SLICE_SIZE } from './record/liquidation-search';

export const MAX_COUNTED = 10_000;
/**
 * After the page is full, at most this many further liquidations are searched to count the results. If there are more
 * to search, the counted number is reported as a minimum.
 */
const MAX_SEARCHED_TO_COUNT = 100_000;
const MAX_ITEMS_PER_PAGE = 200;
/**
 * How old the first liquidation after a client's last known id may be. If it is older, the client has to begin again
 * with the newest liquidations.
 */
const MAX_CURSOR_AGE_MS = HOUR;

export interface LiquidationPaging {
  after?: number;
  before?: number;
  offset?: number;
  limit?: number;
  count?: string;
}

export async function loadLiquidationPage(
  store: LiquidationStore,
  filter: LiquidationFilter,
  paging: LiquidationPaging,
) {
  const { after, offset = 0 } = paging;
  const last = store.getLastId();
  const next = after === undefined ? undefined : store.findTimeAfter(after);
  // An id that is higher than the last one comes from another database, and no liquidation would ever follow it. If the
  // next liquidation is too old, the client has missed too many.
  const isCursorLost = (after ?? 0) > last || (next !== undefined && next < Date.now() - MAX_CURSOR_AGE_MS);
  if (isCursorLost) return { items: [], last, now: Date.now(), more: true, gap: true };

  const newestFirst = after === undefined;
  const limit = Math.min(MAX_ITEMS_PER_PAGE, paging.limit ?? MAX_ITEMS_PER_PAGE);
  const shouldCount = paging.count === '1';
  const search = new RecordedLiquidationSearch(store.db, filter);
  const countMatches = search.select<{ n: number }>('count(*) AS n');
  const selectRows = search.select<Liquidation>(
    'id, at, sym, side, usd, price, ex, pair',
    `ORDER BY id ${newestFirst ? 'DESC' : ''} LIMIT :wanted OFFSET :skipped`,
  );

  const items: Liquidation[] = [];
  let total = 0;
  let searchedAfterPage = 0;
  let isCapped = false;
  for await (const slice of search.slices({ after, before: paging.before, newestFirst })) {
    if (total > offset + limit) {
      searchedAfterPage += SLICE_SIZE;
      isCapped = !shouldCount || total >= MAX_COUNTED || searchedAfterPage > MAX_SEARCHED_TO_COUNT;
      if (isCapped) break;
    }
    const found = countMatches(slice)[0]?.n ?? 0;
    const [skipped, wanted] = [Math.max(0, offset - total), limit - items.length];
    if (wanted > 0 && found > skipped) items.push(...selectRows(slice, { wanted, skipped }));
    total += found;
  }
  const count = { total: Math.min(total, MAX_COUNTED), totalCapped: isCapped || total > MAX_COUNTED };
  return { items, last, now: Date.now(), more: total > offset + items.length, ...(shouldCount && count) };
}

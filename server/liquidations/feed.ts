/** A page of single liquidations: newest first, or from a cursor on, oldest first. */
import { HOUR } from '../../src/foundation/time/durations';
import type { LiquidationFilter, Liquidation } from './liquidation';
import type { LiquidationStore } from './record/liquidation-store';
import { LiquidationSearch, SLICE_SIZE } from './record/search';

export const MAX_COUNT = 10_000;
/** Once the page is full, its count looks at so many more liquidations and then says "at least". */
const COUNTED_AMONG = 100_000;
const PAGE = 200;
/** A cursor further back than this is not walked up from; whoever holds it begins with the newest anew. */
const WALK_MS = HOUR;

export interface Paging {
  after?: number;
  before?: number;
  offset?: number;
  limit?: number;
  count?: string;
}

export async function feed(record: LiquidationStore, filter: LiquidationFilter, paging: Paging) {
  const { after, offset = 0 } = paging;
  const last = record.last();
  const next = after === undefined ? undefined : record.timeAfter(after);
  // A cursor beyond the last id comes from another record: nothing would ever follow it.
  const lost = (after ?? 0) > last || (next !== undefined && next < Date.now() - WALK_MS);
  if (lost) return { items: [], last, now: Date.now(), more: true, gap: true };

  const newestFirst = after === undefined;
  const limit = Math.min(PAGE, paging.limit ?? PAGE);
  const counting = paging.count === '1';
  const search = new LiquidationSearch(record.db, filter);
  const countIn = search.select<{ n: number }>('count(*) AS n');
  const rowsIn = search.select<Liquidation>(
    'id, at, sym, side, usd, price, ex, pair',
    `ORDER BY id ${newestFirst ? 'DESC' : ''} LIMIT :wanted OFFSET :skipped`,
  );

  const items: Liquidation[] = [];
  let total = 0;
  let beyond = 0;
  let capped = false;
  for await (const slice of search.slices({ after, before: paging.before, newestFirst })) {
    if (total > offset + limit) {
      beyond += SLICE_SIZE;
      capped = !counting || total >= MAX_COUNT || beyond > COUNTED_AMONG;
      if (capped) break;
    }
    const found = countIn(slice)[0]?.n ?? 0;
    const [skipped, wanted] = [Math.max(0, offset - total), limit - items.length];
    if (wanted > 0 && found > skipped) items.push(...rowsIn(slice, { wanted, skipped }));
    total += found;
  }
  const count = { total: Math.min(total, MAX_COUNT), totalCapped: capped || total > MAX_COUNT };
  return { items, last, now: Date.now(), more: total > offset + items.length, ...(counting && count) };
}

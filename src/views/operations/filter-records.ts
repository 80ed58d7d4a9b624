/** Filters the journal by a search text and a type of operation. */
import type { JournalRecord } from '../../app/kit/operations/journal';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import { i18n } from '../../foundation/i18n';
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { ex } from '../../market/ex';
import { CoinSearchQuery } from '../../market/exchanges/find-coins';

export interface JournalFilter {
  /** The selected option of the type filter, or "all" for every type. */
  type: string;
  query: string;
}

/** The asset of a record and, for a conversion, the one that was received. */
const listAssetIds = (record: JournalRecord) => [record.asset, 'toAsset' in record ? record.toAsset : undefined];

/** The searchable text of each record. It is cached, because thousands of records are searched at every key press. */
let searchTexts = new WeakMap<JournalRecord, string>();
let searchTextsVersion = '';

function getSearchText(record: JournalRecord): string {
  const key = `${engine.rev()} ${i18n.wording}`;
  if (searchTextsVersion !== key) {
    searchTexts = new WeakMap();
    searchTextsVersion = key;
  }
  const cached = searchTexts.get(record);
  if (cached !== undefined) return cached;
  const note = 'note' in record ? record.note : '';
  const assetNames = listAssetIds(record).map((id) => engine.asset(id)?.name);
  const searchText = normalizeForSearch(
    [vc.opTitle(record), note, ...assetNames, record.ex && ex.name(record.ex)].join(' '),
  );
  searchTexts.set(record, searchText);
  return searchText;
}

/**
 * Returns the IDs of the diary's cryptocurrencies whose ticker or common name matches the search text, even if the
 * diary has another name for them.
 */
function findCoinIds(query: string): ReadonlySet<string | undefined> {
  const coins = new CoinSearchQuery(query);
  const assets = engine.get()?.assets.filter((asset) => !engine.isTv(asset) && coins.matchesTicker(asset.ticker)) ?? [];
  return new Set(assets.map(({ id }) => id));
}

export function filterJournalRecords(
  records: readonly JournalRecord[],
  { type, query }: JournalFilter,
): JournalRecord[] {
  const normalizedQuery = normalizeForSearch(query);
  const coinIds = findCoinIds(query);
  return records.filter(
    (record) =>
      (type === 'all' || vc.typeMatch(record, type)) &&
      (!normalizedQuery ||
        getSearchText(record).includes(normalizedQuery) ||
        listAssetIds(record).some((id) => coinIds.has(id))),
  );
}

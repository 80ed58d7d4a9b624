/** Searches the list of assets and groups it by category. */
import { engine } from '../../diary/engine';
import type { AssetRow } from '../../diary/figures/asset-rows';
import { T } from '../../foundation/i18n';
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { sum } from '../../foundation/lists';
import { CoinSearch } from '../../market/exchanges/find-coins';

/**
 * Finds assets by ticker, by name, and by the category's translated name. Cryptocurrencies are also found by other
 * common names.
 */
export function searchAssetRows(rows: readonly AssetRow[], query: string): AssetRow[] {
  const wanted = normalizeForSearch(query);
  const coins = new CoinSearch(query);
  return rows.filter(
    ({ asset, cat }) =>
      normalizeForSearch([asset.ticker, asset.name, T(cat)].join(' ')).includes(wanted) ||
      (!engine.isTv(asset) && coins.matchesTicker(asset.ticker)),
  );
}

export interface CategoryRows {
  cat: string;
  worth: number;
  rows: AssetRow[];
}

/** Groups assets by category, sorted by the category's value. Inside each category the rows keep their order. */
export function groupByCategory(rows: readonly AssetRow[], dir: string): CategoryRows[] {
  const found = new Map<string, AssetRow[]>();
  for (const row of rows) found.set(row.cat, [...(found.get(row.cat) ?? []), row]);
  const sign = dir === 'asc' ? 1 : -1;
  return [...found]
    .map(([cat, members]) => ({ cat, rows: members, worth: sum(members, ({ v }) => v) }))
    .toSorted((a, b) => sign * (a.worth - b.worth));
}

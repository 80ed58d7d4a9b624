/** Searches the list of assets and groups it by category. */
import { engine } from '../../diary/engine';
import type { AssetRow } from '../../diary/figures/asset-rows';
import { T } from '../../foundation/i18n';
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { sum } from '../../foundation/lists';
import { CoinSearchQuery } from '../../market/exchanges/find-coins';

/**
 * Finds assets by ticker, by name, and by the category's translated name. Cryptocurrencies are also found by other
 * common names.
 */
export function searchAssetRows(rows: readonly AssetRow[], query: string): AssetRow[] {
  const normalizedQuery = normalizeForSearch(query);
  const coins = new CoinSearchQuery(query);
  return rows.filter(
    ({ asset, cat: category }) =>
      normalizeForSearch([asset.ticker, asset.name, T(category)].join(' ')).includes(normalizedQuery) ||
      (!engine.isTv(asset) && coins.matchesTicker(asset.ticker)),
  );
}

export interface CategoryRows {
  cat: string;
  value: number;
  rows: AssetRow[];
}

/** Groups assets by category, sorted by the category's value. Inside each category the rows keep their order. */
export function groupAssetRowsByCategory(rows: readonly AssetRow[], sortDirection: string): CategoryRows[] {
  const rowsByCategory = new Map<string, AssetRow[]>();
  for (const row of rows) rowsByCategory.set(row.cat, [...(rowsByCategory.get(row.cat) ?? []), row]);
  const sign = sortDirection === 'asc' ? 1 : -1;
  return [...rowsByCategory]
    .map(([category, members]) => ({ cat: category, rows: members, value: sum(members, ({ v }) => v) }))
    .toSorted((a, b) => sign * (a.value - b.value));
}

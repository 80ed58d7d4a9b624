import type { AssetRow } from '../diary/rows';
import type { LiveView } from '../diary/types';
import { html, type Markup } from '../foundation/markup';
import { assetListItem } from './asset-rows';
import { assetTable, type AssetTotals } from './asset-table';
import { wide } from './wide';

/** A table on a computer, a list on a phone (`phoneRows`, when it shows others). Only the one that is seen is built. */
export function assetsBlock(
  rows: readonly AssetRow[], live: LiveView,
  phoneRows?: readonly AssetRow[] | null, limit?: number | null, totals?: AssetTotals | null,
): Markup {
  if (wide()) return html`<div class="only-wide">${assetTable(rows, live, limit, totals)}</div>`;
  return html`<div class="only-narrow rows">${(phoneRows ?? rows).map((row) => assetListItem(row, live))}</div>`;
}

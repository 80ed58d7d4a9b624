import type { AssetRow } from '../../../diary/figures/asset-rows';
import type { LiveView } from '../../../diary/types';
import { html, type Markup } from '../../../foundation/text/markup';
import { wide } from '../../wide';
import { assetListItem } from './rows';
import {
  type AssetGroup,
  assetTable,
  type AssetTotals,
  groupedAssetTable,
  type AssetRowRenderer,
  renderRowImmediately,
} from './table';
import './groups.css';

function listItems(rows: readonly AssetRow[], live: LiveView, inside: AssetRowRenderer): Markup[] {
  return rows.map((row) => assetListItem(row, live, inside));
}

/** A table on a computer, a list on a phone (`phoneRows`, when it shows others). Only the one that is seen is built. */
export function assetsBlock(
  rows: readonly AssetRow[],
  live: LiveView,
  phoneRows?: readonly AssetRow[] | null,
  limit?: number | null,
  totals?: AssetTotals | null,
  inside = renderRowImmediately,
): Markup {
  if (wide()) return html`<div class="only-wide">${assetTable(rows, live, limit, totals, inside)}</div>`;
  return html`<div class="only-narrow rows">${listItems(phoneRows ?? rows, live, inside)}</div>`;
}

/** The same with a head over each group. */
export function groupedAssetsBlock(
  groups: readonly AssetGroup[],
  live: LiveView,
  inside = renderRowImmediately,
): Markup {
  if (wide()) return html`<div class="only-wide">${groupedAssetTable(groups, live, inside)}</div>`;
  const lists = groups.map(({ head, rows }) => html`<div class="grp-h">${head}</div>${listItems(rows, live, inside)}`);
  return html`<div class="only-narrow rows">${lists}</div>`;
}

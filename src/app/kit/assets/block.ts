/** Shows assets as a table on wide screens and as a list on narrow ones, with or without groups. */
import type { AssetRow } from '../../../diary/figures/asset-rows';
import type { LiveView } from '../../../diary/types';
import { html, type Markup } from '../../../foundation/text/markup';
import { isWideScreen } from '../../wide';
import { renderAssetListItem } from './rows';
import {
  type AssetGroup,
  renderAssetTable,
  type AssetTotals,
  renderGroupedAssetTable,
  type AssetRowRenderer,
  renderRowImmediately,
} from './table';
import './groups.css';

function renderListItems(rows: readonly AssetRow[], live: LiveView, renderRow: AssetRowRenderer): Markup[] {
  return rows.map((row) => renderAssetListItem(row, live, renderRow));
}

/**
 * Renders the assets as a table on a wide screen, and otherwise as a list. The list shows `phoneRows` instead of `rows`
 * if they are given.
 */
export function renderAssetTableOrList(
  rows: readonly AssetRow[],
  live: LiveView,
  phoneRows?: readonly AssetRow[] | null,
  limit?: number | null,
  totals?: AssetTotals | null,
  renderRow = renderRowImmediately,
): Markup {
  if (isWideScreen())
    return html`<div class="only-wide">${renderAssetTable(rows, live, limit, totals, renderRow)}</div>`;
  return html`<div class="only-narrow rows">${renderListItems(phoneRows ?? rows, live, renderRow)}</div>`;
}

/** Grouped assets as a table or a list, with a heading over each group. */
export function renderGroupedAssets(
  groups: readonly AssetGroup[],
  live: LiveView,
  renderRow = renderRowImmediately,
): Markup {
  if (isWideScreen()) return html`<div class="only-wide">${renderGroupedAssetTable(groups, live, renderRow)}</div>`;
  const lists = groups.map(
    ({ head, rows }) => html`<div class="grp-h">${head}</div>${renderListItems(rows, live, renderRow)}`,
  );
  return html`<div class="only-narrow rows">${lists}</div>`;
}

import type { AssetRow } from '../../../diary/figures/rows';
import type { LiveView } from '../../../diary/types';
import { html, type Markup } from '../../../foundation/text/markup';
import { wide } from '../../wide';
import { assetListItem } from './rows';
import { type AssetGroup, assetTable, type AssetTotals, groupedTable } from './table';
import './groups.css';

/** A table on a computer, a list on a phone (`phoneRows`, when it shows others). Only the one that is seen is built. */
export function assetsBlock(
  rows: readonly AssetRow[],
  live: LiveView,
  phoneRows?: readonly AssetRow[] | null,
  limit?: number | null,
  totals?: AssetTotals | null,
): Markup {
  if (wide()) return html`<div class="only-wide">${assetTable(rows, live, limit, totals)}</div>`;
  return html`<div class="only-narrow rows">${(phoneRows ?? rows).map((row) => assetListItem(row, live))}</div>`;
}

/** The same with a head over each group. */
export function groupedBlock(groups: readonly AssetGroup[], live: LiveView): Markup {
  if (wide()) return html`<div class="only-wide">${groupedTable(groups, live)}</div>`;
  const lists = groups.map(
    ({ head, rows }) => html`<div class="grp-h">${head}</div>${rows.map((row) => assetListItem(row, live))}`,
  );
  return html`<div class="only-narrow rows">${lists}</div>`;
}

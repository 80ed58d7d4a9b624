/** The sheet with each asset's value and its changes by price, grouped by category. */
import type { Asset, DayView } from '../../diary/types';
import { SHEET_NAMES, SHEET_LABELS } from '../monthly/layout';
import { ref } from '../write/references';
import type { Workbook } from '../write/workbook';
import { DayTable } from './day-table';
import { type ExportedHoldings, getQuantityColumn } from './quantities';
import { banner, F_CHG, F_PCT, F_USD, getNameColumnWidth } from './styles';

const COLUMNS_OF_ASSET = 3;

/**
 * Writes an asset's three columns: value, change in dollars and change in per cent. `quantityColumn` is the column of
 * the asset's quantities on their own sheet, which has the same rows.
 */
function assetColumns(
  table: DayTable,
  at: number,
  { id, ticker }: Asset,
  source: number,
  unitsBetween: ExportedHoldings['unitsBetween'],
): void {
  const on = (day: DayView | undefined) => day?.a?.[id];
  const product = (row: number): string =>
    `${SHEET_NAMES.quantities}!${ref(row, source)}*${SHEET_NAMES.quantities}!${ref(row, source + 1)}`;
  const values = table.days.map(on).map((held) => held && held.q * held.p);
  /** The day's price of what one unit of the earlier day has become: after a 2:1 split, the price of two shares. */
  const grown = (day: DayView, before: DayView): number => (on(day)?.p ?? 0) * unitsBetween(id, before.d, day.d);
  const changes = table.steps((day, before) => {
    const [now, then] = [on(day), on(before)];
    return now && (then?.q ? then.q * (grown(day, before) - then.p) : 0);
  });
  const ratios = table.steps((day, before) => {
    const [now, then] = [on(day), on(before)];
    return now && (then?.q && then.p ? grown(day, before) / then.p - 1 : 0);
  });
  const [first, last] = [table.days[0], table.days.at(-1)];
  const bought = on(first)?.p;

  table.column(at, values, F_USD, product).head(ticker, getNameColumnWidth(ticker, 12)).closeWithLast();
  table
    .column(at + 1, changes, F_CHG)
    .subhead(SHEET_LABELS.changeUsd, 10)
    .closeWithSum();
  table
    .column(at + 2, ratios, F_PCT)
    .subhead(SHEET_LABELS.changePct, 9)
    .close(first && last && bought && on(last) ? grown(last, first) / bought - 1 : null);
}

export function writeAssetValuesSheet(workbook: Workbook, { days, assets, unitsBetween }: ExportedHoldings): void {
  const table = new DayTable(workbook.sheet(SHEET_NAMES.assetValues).width(0, 3), days);
  table.sheet.tab = '7B61FF';
  table.dates(1, SHEET_LABELS.total);
  let at = 2;
  for (const category of new Set(assets.map(({ cat }) => cat))) {
    const start = at;
    for (const [place, asset] of assets.entries()) {
      if (asset.cat !== category) continue;
      assetColumns(table, at, asset, getQuantityColumn(place), unitsBetween);
      at += COLUMNS_OF_ASSET;
    }
    table.title(start, at - 1, category, { ...banner(), border: true });
  }
}

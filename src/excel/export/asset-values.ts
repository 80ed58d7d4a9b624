/** The sheet with each asset's value and the gains and losses from price changes, grouped by category. */
import type { Asset, DayView } from '../../diary/types';
import { SHEET_NAMES, SHEET_LABELS } from '../monthly/layout';
import { formatCellReference } from '../write/references';
import type { Workbook } from '../write/workbook';
import { DayTable } from './day-table';
import { type ExportedHoldings, getQuantityColumn } from './quantities';
import {
  createTitleStyle,
  DOLLAR_CHANGE_FORMAT,
  PERCENT_CHANGE_FORMAT,
  DOLLAR_FORMAT,
  getColumnWidthForHeader,
} from './styles';

const COLUMNS_PER_ASSET = 3;

/**
 * Writes an asset's three columns: value, change in dollars and change in per cent. `quantityColumn` is the column of
 * the asset's quantities on their own sheet, which has the same rows.
 */
function writeAssetColumns(
  table: DayTable,
  column: number,
  { id, ticker }: Asset,
  quantityColumn: number,
  unitsBetween: ExportedHoldings['unitsBetween'],
): void {
  const getHolding = (day: DayView | undefined) => day?.a?.[id];
  const product = (row: number): string =>
    `${SHEET_NAMES.quantities}!${formatCellReference(row, quantityColumn)}*${SHEET_NAMES.quantities}!${formatCellReference(row, quantityColumn + 1)}`;
  const values = table.days.map(getHolding).map((held) => held && held.q * held.p);
  /** Returns the price on `day` in the units of the earlier day: after a 2:1 split, the price of two shares. */
  const getComparablePrice = (day: DayView, before: DayView): number =>
    (getHolding(day)?.p ?? 0) * unitsBetween(id, before.d, day.d);
  const changes = table.compareWithPreviousDay((day, before) => {
    const [now, then] = [getHolding(day), getHolding(before)];
    return now && (then?.q ? then.q * (getComparablePrice(day, before) - then.p) : 0);
  });
  const ratios = table.compareWithPreviousDay((day, before) => {
    const [now, then] = [getHolding(day), getHolding(before)];
    return now && (then?.q && then.p ? getComparablePrice(day, before) / then.p - 1 : 0);
  });
  const [first, last] = [table.days[0], table.days.at(-1)];
  const bought = getHolding(first)?.p;

  table
    .addColumn(column, values, DOLLAR_FORMAT, product)
    .setHeader(ticker, getColumnWidthForHeader(ticker, 12))
    .setTotalToLastFigure();
  table
    .addColumn(column + 1, changes, DOLLAR_CHANGE_FORMAT)
    .setSecondaryHeader(SHEET_LABELS.changeUsd, 10)
    .setTotalToSum();
  table
    .addColumn(column + 2, ratios, PERCENT_CHANGE_FORMAT)
    .setSecondaryHeader(SHEET_LABELS.changePct, 9)
    .setTotal(first && last && bought && getHolding(last) ? getComparablePrice(last, first) / bought - 1 : null);
}

export function writeAssetValuesSheet(workbook: Workbook, { days, assets, unitsBetween }: ExportedHoldings): void {
  const table = new DayTable(workbook.sheet(SHEET_NAMES.assetValues).width(0, 3), days);
  table.sheet.tab = '7B61FF';
  table.addDateColumn(1, SHEET_LABELS.total);
  let column = 2;
  for (const category of new Set(assets.map(({ cat }) => cat))) {
    const start = column;
    for (const [assetIndex, asset] of assets.entries()) {
      if (asset.cat !== category) continue;
      writeAssetColumns(table, column, asset, getQuantityColumn(assetIndex), unitsBetween);
      column += COLUMNS_PER_ASSET;
    }
    table.addTitle(start, column - 1, category, { ...createTitleStyle(), border: true });
  }
}

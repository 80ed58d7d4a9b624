/** The sheet with the categories' values in dollars, rubles and bitcoin. */
import type { Allocation, DayView } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { HEADER_ROW, SHEET_NAMES, SHEET_LABELS } from '../monthly/layout';
import type { Workbook } from '../write/workbook';
import { DayTable, type DailyFigures } from './day-table';
import { getDayBitcoinPrice, type ExportPeriod, getDayRubleRate } from './export-period';
import {
  createTitleStyle,
  BITCOIN_FORMAT,
  DOLLAR_CHANGE_FORMAT,
  PERCENT_CHANGE_FORMAT,
  RUBLE_FORMAT,
  DOLLAR_FORMAT,
  shouldWrapColumnHeader,
  getColumnWidthForHeader,
  TWO_LINE_ROW_HEIGHT,
} from './styles';

/** The column of the category's value in dollars. The next two columns have its changes. */
export function getCategoryValueColumn(categoryIndex: number): number {
  return 1 + 3 * categoryIndex;
}

export function getDayCategoryValue({ cats }: DayView, category: string): number | undefined {
  return cats && Object.hasOwn(cats, category) ? cats[category] : undefined;
}

/**
 * Returns how much price changes have changed a category's value since the day before. The same units are valued at the
 * prices of both days, so money put in or taken out doesn't count. Imported reports don't say which units a category
 * held, so for their days the difference between the two values is returned. Null if the category's value on one of the
 * two days is unknown.
 */
function calculateCategoryChange(
  category: string,
  day: DayView,
  before: DayView,
  allocation: Allocation | undefined,
  unitsBetween: ExportPeriod['unitsBetween'],
): number | null {
  const [now, then] = [getDayCategoryValue(day, category), getDayCategoryValue(before, category)];
  if (now == null || then == null) return null;
  if (day.src === 'excel' || !day.a || !before.a) return now - then;
  return sum(Object.entries(allocation?.[category]?.a ?? {}), ([id, units]) => {
    const [to, from] = [day.a?.[id], before.a?.[id]];
    return to && from ? units * (to.p * unitsBetween(id, before.d, day.d) - from.p) : 0;
  });
}

function writeDollarBlock(table: DayTable, { categories, getAllocationAt, unitsBetween }: ExportPeriod): void {
  table.addTitle(0, 3 * categories.length, SHEET_LABELS.dollarBlock, createTitleStyle());
  table.addDateColumn(0, SHEET_LABELS.latest);
  const allocations = table.days.map(({ d }) => getAllocationAt(d));
  for (const [categoryIndex, name] of categories.entries()) {
    const column = getCategoryValueColumn(categoryIndex);
    const values = table.days.map((day) => getDayCategoryValue(day, name));
    const changes = table.compareWithPreviousDay((day, before, i) =>
      calculateCategoryChange(name, day, before, allocations[i - 1], unitsBetween),
    );
    const ratios = changes.map((change, i) => (change == null ? null : change / (values[i - 1] ?? 0)));
    table
      .addColumn(column, values, DOLLAR_FORMAT)
      .setHeader(name, getColumnWidthForHeader(name, 14))
      .setTotalToLastFigure();
    table
      .addColumn(column + 1, changes, DOLLAR_CHANGE_FORMAT)
      .setSecondaryHeader(SHEET_LABELS.changeUsd, 10)
      .setTotalToSum();
    table.addColumn(column + 2, ratios, PERCENT_CHANGE_FORMAT).setSecondaryHeader(SHEET_LABELS.changePct, 9);
  }
}

interface CurrencyBlock {
  title: string;
  fill: string;
  fmt: string;
  width: number;
  convert(usd: number, day: DayView): number | null;
}

const RUBLES: CurrencyBlock = {
  title: SHEET_LABELS.rubleBlock,
  fill: '2E7D5B',
  fmt: RUBLE_FORMAT,
  width: 14,
  convert(usd, day) {
    const rate = getDayRubleRate(day);
    return rate ? usd * rate : null;
  },
};

const BITCOIN: CurrencyBlock = {
  title: SHEET_LABELS.bitcoinBlock,
  fill: 'B86E0A',
  fmt: BITCOIN_FORMAT,
  width: 13,
  convert(usd, day) {
    const price = getDayBitcoinPrice(day);
    return price ? usd / price : null;
  },
};

function writeConvertedBlock(
  table: DayTable,
  start: number,
  categories: readonly string[],
  block: CurrencyBlock,
): void {
  table.addTitle(start, start + categories.length, block.title, createTitleStyle(block.fill));
  table.addDateColumn(start, SHEET_LABELS.latest);
  for (const [categoryIndex, name] of categories.entries()) {
    const values: DailyFigures = table.days.map((day) => {
      const usd = getDayCategoryValue(day, name);
      return usd == null ? null : block.convert(usd, day);
    });
    table
      .addColumn(start + 1 + categoryIndex, values, block.fmt)
      .setHeader(name, getColumnWidthForHeader(name, block.width))
      .setTotalToLastFigure();
  }
}

export function writeCategoriesSheet(workbook: Workbook, period: ExportPeriod): void {
  const table = new DayTable(workbook.sheet(SHEET_NAMES.categories), period.rows);
  const { categories } = period;
  table.sheet.tab = '26A17B';
  if (categories.some(shouldWrapColumnHeader)) table.sheet.heights.set(HEADER_ROW, TWO_LINE_ROW_HEIGHT);
  writeDollarBlock(table, period);
  // These column numbers leave an empty column between the blocks.
  writeConvertedBlock(table, 3 * categories.length + 2, categories, RUBLES);
  writeConvertedBlock(table, 4 * categories.length + 4, categories, BITCOIN);
}

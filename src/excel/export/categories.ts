/** The sheet with the categories' values in dollars, rubles and bitcoin. */
import type { Allocation, DayView } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { HEADER_ROW, SHEET_NAMES, SHEET_LABELS } from '../monthly/layout';
import type { Workbook } from '../write/workbook';
import { DayTable, type DailyFigures } from './day-table';
import { getDayBitcoinPrice, type ExportPeriod, getDayRubleRate } from './export-period';
import {
  banner,
  F_BTC,
  F_CHG,
  F_PCT,
  F_RUB,
  F_USD,
  isTwoLineName,
  getNameColumnWidth,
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
 * The change of a category's value by prices alone: of the units that it held the day before, so that money put in or
 * taken out doesn't count. Imported reports don't say what a category held, so their days have the plain difference.
 */
function catChange(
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

function dollarBlock(table: DayTable, { categories, heldAt: getAllocationAt, unitsBetween }: ExportPeriod): void {
  table.title(0, 3 * categories.length, SHEET_LABELS.dollarBlock, banner());
  table.dates(0, SHEET_LABELS.latest);
  const allocations = table.days.map(({ d }) => getAllocationAt(d));
  for (const [categoryIndex, name] of categories.entries()) {
    const column = getCategoryValueColumn(categoryIndex);
    const values = table.days.map((day) => getDayCategoryValue(day, name));
    const changes = table.steps((day, before, i) => catChange(name, day, before, allocations[i - 1], unitsBetween));
    const ratios = changes.map((change, i) => (change == null ? null : change / (values[i - 1] ?? 0)));
    table.column(column, values, F_USD).head(name, getNameColumnWidth(name, 14)).closeWithLast();
    table
      .column(column + 1, changes, F_CHG)
      .subhead(SHEET_LABELS.changeUsd, 10)
      .closeWithSum();
    table.column(column + 2, ratios, F_PCT).subhead(SHEET_LABELS.changePct, 9);
  }
}

interface Block {
  title: string;
  fill: string;
  fmt: string;
  width: number;
  convert(usd: number, day: DayView): number | null;
}

const RUBLES: Block = {
  title: SHEET_LABELS.rubleBlock,
  fill: '2E7D5B',
  fmt: F_RUB,
  width: 14,
  convert(usd, day) {
    const rate = getDayRubleRate(day);
    return rate ? usd * rate : null;
  },
};

const BITCOIN: Block = {
  title: SHEET_LABELS.bitcoinBlock,
  fill: 'B86E0A',
  fmt: F_BTC,
  width: 13,
  convert(usd, day) {
    const price = getDayBitcoinPrice(day);
    return price ? usd / price : null;
  },
};

function convertedBlock(table: DayTable, start: number, categories: readonly string[], block: Block): void {
  table.title(start, start + categories.length, block.title, banner(block.fill));
  table.dates(start, SHEET_LABELS.latest);
  for (const [categoryIndex, name] of categories.entries()) {
    const values: DailyFigures = table.days.map((day) => {
      const usd = getDayCategoryValue(day, name);
      return usd == null ? null : block.convert(usd, day);
    });
    table
      .column(start + 1 + categoryIndex, values, block.fmt)
      .head(name, getNameColumnWidth(name, block.width))
      .closeWithLast();
  }
}

export function writeCategoriesSheet(workbook: Workbook, period: ExportPeriod): void {
  const table = new DayTable(workbook.sheet(SHEET_NAMES.categories), period.rows);
  const { categories } = period;
  table.sheet.tab = '26A17B';
  if (categories.some(isTwoLineName)) table.sheet.heights.set(HEADER_ROW, TWO_LINE_ROW_HEIGHT);
  dollarBlock(table, period);
  // An empty column separates the blocks.
  convertedBlock(table, 3 * categories.length + 2, categories, RUBLES);
  convertedBlock(table, 4 * categories.length + 4, categories, BITCOIN);
}

/**
 * The sheet of the whole portfolio: its value in three currencies, the dollar's exchange rates and the price of
 * bitcoin.
 */
import { calculateDayReturn } from '../../diary/ledger/day-return';
import {
  convertDollarsAtDayRate,
  getNetInflowInCurrency,
  getTotalInRublesAndBitcoin,
} from '../../diary/rates/day-in-currency';
import type { DayView } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { FIRST_DAY_ROW, HEADER_ROW, SHEET_NAMES, TITLE_ROW, SHEET_LABELS } from '../monthly/layout';
import { parseColumnLetters } from '../read/references';
import { quoteSheetName, formatCellReference } from '../write/references';
import type { Workbook } from '../write/workbook';
import { getCategoryValueColumn, getDayCategoryValue } from './categories';
import { DayTable, type DailyFigures } from './day-table';
import { getDayBitcoinPrice, getValueInRubles, type ExportPeriod, getDayRubleRate } from './export-period';
import { formatLongRussianDate } from './russian-format';
import {
  BITCOIN_FORMAT,
  DOLLAR_CHANGE_FORMAT,
  PERCENT_CHANGE_FORMAT,
  EXCHANGE_RATE_FORMAT,
  RUBLE_FORMAT,
  DOLLAR_FORMAT,
  HEADER_STYLE,
  withRedNegatives,
  REMARK_STYLE,
} from './styles';

/**
 * The columns of the dates and of the figures. The two columns after a figure have its change and its change in per
 * cent.
 */
export const TOTALS_COLUMNS = {
  dates: parseColumnLetters('B'),
  usd: parseColumnLetters('C'),
  rub: parseColumnLetters('F'),
  btc: parseColumnLetters('I'),
  sale: parseColumnLetters('M'),
  purchase: parseColumnLetters('P'),
  bitcoin: parseColumnLetters('T'),
};
const SPACER_COLUMNS = ['A', 'L', 'S'].map(parseColumnLetters);
const CENT = 0.01;

// Not translated: the texts of workbooks are Russian in every language.
const TITLES = { value: 'Стоимость портфеля', sale: 'Продажа', purchase: 'Покупка' };
// Not translated: the text below the table is Russian in every language.
const TEXTS = {
  since: (valued: string, entered: string) => `Стоимость по дням посчитана с ${valued}, операции есть с ${entered}`,
};

function writeDollarColumns(table: DayTable, { rows, categories }: ExportPeriod): void {
  // Categories with a negative value have no column. The sum of the others is then higher than the portfolio's
  // value, so the cell gets no formula.
  const createCategorySumFormula = (row: number, day: DayView): string | null =>
    Math.abs(sum(categories, (name) => getDayCategoryValue(day, name)) - day.usd) <= CENT && day.cats
      ? categories
          .map(
            (_, place) =>
              `${quoteSheetName(SHEET_NAMES.categories)}!${formatCellReference(row, getCategoryValueColumn(place))}`,
          )
          .join('+')
      : null;
  const [values, incomes, returns] = [
    rows.map(({ usd }) => usd),
    rows.map(({ pnl }) => pnl),
    rows.map(({ ret }) => ret),
  ];
  const totalReturn = returns.slice(1).reduce((grown, ret) => grown * (1 + (ret || 0)), 1) - 1;
  const [change, ratio] = [TOTALS_COLUMNS.usd + 1, TOTALS_COLUMNS.usd + 2];
  table
    .addColumn(TOTALS_COLUMNS.usd, values, DOLLAR_FORMAT, createCategorySumFormula)
    .setHeader(SHEET_LABELS.usd, 13)
    .setTotalToLastFigure();
  table.addColumn(change, incomes, DOLLAR_CHANGE_FORMAT).setSecondaryHeader(SHEET_LABELS.changeUsd, 10).setTotalToSum();
  table
    .addColumn(ratio, returns, PERCENT_CHANGE_FORMAT)
    .setSecondaryHeader(SHEET_LABELS.changePct, 10)
    .setTotal(totalReturn);
}

interface ConvertedCurrency {
  at: number;
  heads: [value: string, change: string];
  fmt: string;
  value(day: DayView): number | null;
  perDollar(day: DayView): number;
  code: string;
}

const RUBLES: ConvertedCurrency = {
  at: TOTALS_COLUMNS.rub,
  heads: [SHEET_LABELS.rub, SHEET_LABELS.changeRub],
  fmt: RUBLE_FORMAT,
  value: getValueInRubles,
  perDollar: (day) => getDayRubleRate(day) ?? NaN,
  code: 'RUB',
};

const BITCOIN: ConvertedCurrency = {
  at: TOTALS_COLUMNS.btc,
  heads: [SHEET_LABELS.btc, SHEET_LABELS.changeBtc],
  fmt: BITCOIN_FORMAT,
  value: (day) => getTotalInRublesAndBitcoin(day.usd, day).btc,
  perDollar: (day) => 1 / (getDayBitcoinPrice(day) ?? NaN),
  code: 'BTC',
};

/**
 * Writes the portfolio's value in another currency with its changes. Deposits and withdrawals don't count as change,
 * and the first day after a gap in the history has a change of 0.
 */
function writeConvertedColumns(
  table: DayTable,
  { at: column, heads, fmt, value, perDollar, code }: ConvertedCurrency,
): void {
  const values = table.days.map(value);
  const changes = table.compareWithPreviousDay((day, before) => {
    const [now, then] = [value(day), value(before)];
    if (now === null || then === null) return null;
    return day.gap ? 0 : now - then - (day.flow && day.flow * perDollar(day)) - (day.flowOwn?.[code] ?? 0);
  });
  const ratios = table.compareWithPreviousDay((day, before, i) => {
    const [change, flow, then] = [changes[i], getNetInflowInCurrency(day, code), value(before)];
    if (change == null || flow === null || then === null) return null;
    return calculateDayReturn(change, then, flow, convertDollarsAtDayRate(day, day.passed, code));
  });
  const [change, ratio] = [column + 1, column + 2];
  table.addColumn(column, values, fmt).setHeader(heads[0], 13).setTotalToLastFigure();
  table.addColumn(change, changes, withRedNegatives(fmt)).setSecondaryHeader(heads[1], 10).setTotalToSum();
  table.addColumn(ratio, ratios, PERCENT_CHANGE_FORMAT).setSecondaryHeader(SHEET_LABELS.changePct, 10);
}

function writeRateColumns(table: DayTable, column: number, rates: DailyFigures, fmt: string) {
  const compareWithPreviousDay = (step: (now: number, then: number) => number): DailyFigures =>
    rates.map((now, i) => {
      const then = rates[i - 1];
      return now && then ? step(now, then) : null;
    });
  const changes = compareWithPreviousDay((now, then) => now - then);
  const ratios = compareWithPreviousDay((now, then) => now / then - 1);
  return {
    value: table.addColumn(column, rates, fmt),
    change: table.addColumn(column + 1, changes, withRedNegatives(fmt)),
    ratio: table.addColumn(column + 2, ratios, PERCENT_CHANGE_FORMAT),
  };
}

function writeDollarRateColumns(
  table: DayTable,
  column: number,
  title: string,
  of: (day: DayView) => number | null,
): void {
  const { value, change, ratio } = writeRateColumns(table, column, table.days.map(of), EXCHANGE_RATE_FORMAT);
  table.addTitle(column, column + 2, title, HEADER_STYLE);
  value.setHeader(SHEET_LABELS.dollarRate, 10);
  change.setSecondaryHeader(SHEET_LABELS.change, 10);
  ratio.setSecondaryHeader(SHEET_LABELS.changePct, 10);
}

/** Writes the price of bitcoin. Its headers span two rows. */
function writeBitcoinPriceColumns(table: DayTable): void {
  // In imported reports, the price of the held bitcoin replaces a missing market price.
  const prices = table.days.map(({ src, btcPx, a }) => btcPx ?? (src === 'excel' ? a?.['BTC']?.p : null));
  writeRateColumns(table, TOTALS_COLUMNS.bitcoin, prices, '#,##0');
  for (const [i, text] of [SHEET_LABELS.bitcoinPrice, SHEET_LABELS.change, SHEET_LABELS.changePct].entries()) {
    const column = TOTALS_COLUMNS.bitcoin + i;
    table.sheet
      .set(TITLE_ROW, column, text, HEADER_STYLE)
      .set(HEADER_ROW, column, null, HEADER_STYLE)
      .merge(TITLE_ROW, column, HEADER_ROW, column);
    table.sheet.width(column, i === 0 ? 11 : 10);
  }
}

export function writeTotalsSheet(workbook: Workbook, period: ExportPeriod): void {
  const table = new DayTable(workbook.sheet(SHEET_NAMES.totals), period.rows);
  table.sheet.tab = 'F7931A';
  for (const column of SPACER_COLUMNS) table.sheet.width(column, 3);
  table.addDateColumn(TOTALS_COLUMNS.dates, SHEET_LABELS.total);
  table.addTitle(TOTALS_COLUMNS.usd, TOTALS_COLUMNS.btc + 2, TITLES.value, HEADER_STYLE);
  writeDollarColumns(table, period);
  writeConvertedColumns(table, RUBLES);
  writeConvertedColumns(table, BITCOIN);
  writeDollarRateColumns(table, TOTALS_COLUMNS.sale, TITLES.sale, (day) => day.fx ?? getDayRubleRate(day));
  writeDollarRateColumns(table, TOTALS_COLUMNS.purchase, TITLES.purchase, (day) => (day.live ? null : day.fxBuy));
  writeBitcoinPriceColumns(table);
  const { first, ops } = period;
  const earliest = ops[0]?.d ?? first.d;
  const since = TEXTS.since(formatLongRussianDate(first.d), formatLongRussianDate(earliest));
  if (earliest < first.d)
    table.sheet.set(FIRST_DAY_ROW + period.rows.length + 1, TOTALS_COLUMNS.usd, since, REMARK_STYLE);
}

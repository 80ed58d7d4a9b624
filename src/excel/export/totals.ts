/** The sheet of the whole portfolio: its value in three currencies, the dollar's rates and the price of bitcoin. */
import { worthOfDay } from '../../diary/rates/rates';
import type { DayView } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { FIRST_DAY_ROW, HEADER_ROW, SHEETS, TITLE_ROW, WORDS } from '../monthly/layout';
import { colToIdx } from '../read/references';
import { quoteSheet, ref } from '../write/references';
import type { Workbook } from '../write/workbook';
import { dollarColumn, worthOf } from './categories';
import { DayTable, type Figures } from './day-table';
import { bitcoinPrice, inRubles, type Period, rubleRate } from './period';
import { russianDay } from './russian';
import { F_BTC, F_CHG, F_PCT, F_RATE, F_RUB, F_USD, HDR, redBelowZero, REMARK } from './styles';

/** Each figure is followed by its change and by that change in per cent. */
export const TOTALS = {
  dates: colToIdx('B'),
  usd: colToIdx('C'),
  rub: colToIdx('F'),
  btc: colToIdx('I'),
  sale: colToIdx('M'),
  purchase: colToIdx('P'),
  bitcoin: colToIdx('T'),
};
const SPACERS = ['A', 'L', 'S'].map(colToIdx);
const CENT = 0.01;

// As written: the workbook's own words.
const TITLES = { value: 'Стоимость портфеля', sale: 'Продажа', purchase: 'Покупка' };
// As written: the line under the table.
const SAID = {
  since: (valued: string, entered: string) => `Стоимость по дням посчитана с ${valued}, операции есть с ${entered}`,
};

function dollars(table: DayTable, { rows, categories }: Period): void {
  // A category that only owes has no column, and the others then add up to more than the portfolio.
  const ofCategories = (row: number, day: DayView): string | null =>
    Math.abs(sum(categories, (name) => worthOf(day, name)) - day.usd) <= CENT && day.cats
      ? categories.map((_, place) => `${quoteSheet(SHEETS.categories)}!${ref(row, dollarColumn(place))}`).join('+')
      : null;
  const [values, incomes, returns] = [
    rows.map(({ usd }) => usd),
    rows.map(({ pnl }) => pnl),
    rows.map(({ ret }) => ret),
  ];
  const chained = returns.slice(1).reduce((grown, ret) => grown * (1 + (ret || 0)), 1) - 1;
  const [change, ratio] = [TOTALS.usd + 1, TOTALS.usd + 2];
  table.column(TOTALS.usd, values, F_USD, ofCategories).head(WORDS.usd, 13).closeWithLast();
  table.column(change, incomes, F_CHG).subhead(WORDS.changeUsd, 10).closeWithSum();
  table.column(ratio, returns, F_PCT).subhead(WORDS.changePct, 10).close(chained);
}

interface Currency {
  at: number;
  heads: [value: string, change: string];
  fmt: string;
  value(day: DayView): number | null;
  perDollar(day: DayView): number;
  code: string;
}

const RUBLES: Currency = {
  at: TOTALS.rub,
  heads: [WORDS.rub, WORDS.changeRub],
  fmt: F_RUB,
  value: inRubles,
  perDollar: (day) => rubleRate(day) ?? NaN,
  code: 'RUB',
};

const BITCOIN: Currency = {
  at: TOTALS.btc,
  heads: [WORDS.btc, WORDS.changeBtc],
  fmt: F_BTC,
  value: (day) => worthOfDay(day.usd, day).btc,
  perDollar: (day) => 1 / (bitcoinPrice(day) ?? NaN),
  code: 'BTC',
};

/** Money put in or taken out is no change, and neither is the step over a gap in the history. */
function converted(table: DayTable, { at, heads, fmt, value, perDollar, code }: Currency): void {
  const values = table.days.map(value);
  const changes = table.steps((day, before) => {
    const [now, then] = [value(day), value(before)];
    if (now === null || then === null) return null;
    return day.gap ? 0 : now - then - (day.flow && day.flow * perDollar(day)) - (day.flowOwn?.[code] ?? 0);
  });
  const ratios = values.map((now, i) => {
    const change = changes[i];
    return now && change != null ? change / (now - change) : null;
  });
  const [change, ratio] = [at + 1, at + 2];
  table.column(at, values, fmt).head(heads[0], 13).closeWithLast();
  table.column(change, changes, redBelowZero(fmt)).subhead(heads[1], 10).closeWithSum();
  table.column(ratio, ratios, F_PCT).subhead(WORDS.changePct, 10);
}

function rate(table: DayTable, at: number, rates: Figures, fmt: string) {
  const against = (step: (now: number, then: number) => number): Figures =>
    rates.map((now, i) => {
      const then = rates[i - 1];
      return now && then ? step(now, then) : null;
    });
  const changes = against((now, then) => now - then);
  const ratios = against((now, then) => now / then - 1);
  return {
    value: table.column(at, rates, fmt),
    change: table.column(at + 1, changes, redBelowZero(fmt)),
    ratio: table.column(at + 2, ratios, F_PCT),
  };
}

function dollarRate(table: DayTable, at: number, title: string, of: (day: DayView) => number | null): void {
  const { value, change, ratio } = rate(table, at, table.days.map(of), F_RATE);
  table.title(at, at + 2, title, HDR);
  value.head(WORDS.dollarRate, 10);
  change.subhead(WORDS.change, 10);
  ratio.subhead(WORDS.changePct, 10);
}

/** Its headers are two rows high. */
function bitcoinRate(table: DayTable): void {
  // Only a report may tell it by what was held alone.
  const prices = table.days.map(({ src, btcPx, a }) => btcPx ?? (src === 'excel' ? a?.['BTC']?.p : null));
  rate(table, TOTALS.bitcoin, prices, '#,##0');
  for (const [i, text] of [WORDS.bitcoinPrice, WORDS.change, WORDS.changePct].entries()) {
    const at = TOTALS.bitcoin + i;
    table.sheet.set(TITLE_ROW, at, text, HDR).set(HEADER_ROW, at, null, HDR).merge(TITLE_ROW, at, HEADER_ROW, at);
    table.sheet.width(at, i === 0 ? 11 : 10);
  }
}

export function totalsSheet(workbook: Workbook, period: Period): void {
  const table = new DayTable(workbook.sheet(SHEETS.totals), period.rows);
  table.sheet.tab = 'F7931A';
  for (const at of SPACERS) table.sheet.width(at, 3);
  table.dates(TOTALS.dates, WORDS.total);
  table.title(TOTALS.usd, TOTALS.btc + 2, TITLES.value, HDR);
  dollars(table, period);
  converted(table, RUBLES);
  converted(table, BITCOIN);
  dollarRate(table, TOTALS.sale, TITLES.sale, (day) => day.fx ?? rubleRate(day));
  dollarRate(table, TOTALS.purchase, TITLES.purchase, (day) => (day.live ? null : day.fxBuy));
  bitcoinRate(table);
  const { first, ops } = period;
  const earliest = ops[0]?.d ?? first.d;
  const since = SAID.since(russianDay(first.d), russianDay(earliest));
  if (earliest < first.d) table.sheet.set(FIRST_DAY_ROW + period.rows.length + 1, TOTALS.usd, since, REMARK);
}

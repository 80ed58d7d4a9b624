/** Returns the figures that the app's screens show, computed by the functions that the screens themselves use. */
import { getAssetRowsIncludingSoldToday } from '../../src/app/kit/assets/sort';
import { calculateAssetTotals } from '../../src/app/kit/assets/table';
import { convertDollars, getPortfolioTotalInCurrency } from '../../src/app/kit/format-money';
import { state } from '../../src/app/state';
import { engine } from '../../src/diary/engine';
import { exporter } from '../../src/excel/exporter';
import { parseTotals, type TotalRow } from '../../src/excel/import/totals';
import { SHEET_NAMES } from '../../src/excel/monthly/layout';
import { readWorkbook } from '../../src/excel/read/workbook';
import { series } from '../../src/market/series';
import { calculatePnlByBucket } from '../../src/views/analytics/figures/income';
import { sumDepositsAndWithdrawalsByBucket } from '../../src/views/analytics/figures/inflow';
import { calculatePnlAndReturn } from '../../src/views/overview/key-figures';

type Amount = number | null;

/**
 * Returns the figures of the overview: `worth` is the total, `day` is "Изменение за день" and `ever` is the income
 * since the beginning. A figure is null while the screen shows it as unknown.
 */
export function getOverview(currency: string): { worth: Amount; day: Amount; ever: Amount } | null {
  const { live, catchingUp } = state;
  if (!live) return null;
  const income = (code: 'ALL' | '1D'): Amount =>
    catchingUp ? null : (calculatePnlAndReturn(code, live, currency)?.income ?? null);
  return { worth: getPortfolioTotalInCurrency(live, currency), day: income('1D'), ever: income('ALL') };
}

/** Returns the rows and the totals of the asset table, in dollars. `day` is today's change. */
export function getAssetTable(): {
  rows: { id: string; worth: number; day: Amount }[];
  worth: number;
  day: Amount;
} | null {
  if (!state.live) return null;
  const rows = getAssetRowsIncludingSoldToday(state.live);
  const { v: worth, dayAbs: day } = calculateAssetTotals(rows, state.live);
  return { rows: rows.map(({ id, v, dayAbs }) => ({ id, worth: v, day: dayAbs })), worth, day };
}

export interface MonthFigures {
  /** The first day of the month. */
  from: string;
  income: number;
  money: number;
}

/**
 * Returns the income and the inflow (`money`) of each month, as the analytics show them. Withdrawals reduce the inflow.
 */
export function listMonthFigures(currency: string): MonthFigures[] {
  const all = engine.allViews(state.live);
  const counting = { all, cur: currency, convert: convertDollars };
  const money = sumDepositsAndWithdrawalsByBucket(
    counting,
    engine.flowItems(null, null),
    { from: null, to: null },
    'M',
  );
  const income = calculatePnlByBucket(all, 'M', currency);
  // A month without a closed day may already have an inflow.
  return [...new Set([...money, ...income].map(({ b }) => b))].toSorted().map((from) => {
    const { inn = 0, out = 0 } = money.find(({ b }) => b === from) ?? {};
    return { from, income: income.find(({ b }) => b === from)?.pnl ?? 0, money: inn + out };
  });
}

/**
 * Returns the portfolio's value by day, as its chart shows it. Returns null if prices are missing or if
 * `loadPortfolioChart` must compute the chart first.
 */
export function getPortfolioChart(currency: string): Map<string, number> | null {
  const days = series.portfolioCached('1D');
  const running = days && series.liveCandle('1D', days.at(-1), state.live);
  const shown = running ? [...days.filter(({ t }) => t < running.t), running] : days;
  return shown && new Map(series.convert(shown, currency, series.TF['1D'].ms).map(({ d, c }) => [d, c]));
}

/**
 * Computes the portfolio's chart in several steps, which is necessary for a long history. Afterwards
 * `getPortfolioChart` returns the chart, unless prices are missing.
 */
export async function loadPortfolioChart(): Promise<void> {
  await series.portfolioStored('1D');
}

export interface Workbook {
  days: TotalRow[];
  months: MonthFigures[];
}

/** Exports the diary as an Excel workbook, reads the workbook again and returns its figures by day and by month. */
export function exportWorkbook(): Workbook {
  const { byName } = readWorkbook(exporter.build(null, null, { live: state.live, charts: false }));
  const [totals, results] = [SHEET_NAMES.totals, SHEET_NAMES.results].map((name) => byName.get(name));
  const rows = [...(results?.rows.values() ?? [])].map((cells) => [0, 1, 2].map((at) => cells.get(at)?.v));
  const first = rows.findIndex(([head]) => head === 'Месяц') + 1;
  return {
    days: (totals && parseTotals(totals)) ?? [],
    months: rows.slice(first).map(([from, money, income]) => ({
      from: String(from),
      income: Number(income),
      money: Number(money),
    })),
  };
}

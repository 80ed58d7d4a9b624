/** The figures that the screens show, from the same functions with which the screens are drawn. */
import { getAssetRowsIncludingSoldToday } from '../../src/app/kit/assets/sort';
import { assetTotals } from '../../src/app/kit/assets/table';
import { conv, totalIn } from '../../src/app/kit/format-money';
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
 * The total, "Изменение за день" and the income of the whole time. A figure is null while the screen shows that it is
 * unknown.
 */
export function getOverview(currency: string): { worth: Amount; day: Amount; ever: Amount } | null {
  const { live, catchingUp } = state;
  if (!live) return null;
  const income = (code: 'ALL' | '1D'): Amount =>
    catchingUp ? null : (calculatePnlAndReturn(code, live, currency)?.income ?? null);
  return { worth: totalIn(live, currency), day: income('1D'), ever: income('ALL') };
}

/** The table of assets in dollars: its rows and its totals. */
export function getAssetTable(): {
  rows: { id: string; worth: number; day: Amount }[];
  worth: number;
  day: Amount;
} | null {
  if (!state.live) return null;
  const rows = getAssetRowsIncludingSoldToday(state.live);
  const { v: worth, dayAbs: day } = assetTotals(rows, state.live);
  return { rows: rows.map(({ id, v, dayAbs }) => ({ id, worth: v, day: dayAbs })), worth, day };
}

export interface MonthFigures {
  /** The first day of the month. */
  from: string;
  income: number;
  money: number;
}

/** The income and the inflow of each month, as the analytics show them. */
export function listMonthFigures(currency: string): MonthFigures[] {
  const all = engine.allViews(state.live);
  const counting = { all, cur: currency, convert: conv };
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

/** The portfolio's chart: its value by day. Null while the chart waits for prices. */
export function getPortfolioChart(currency: string): Map<string, number> | null {
  const days = series.portfolioCached('1D');
  const running = days && series.liveCandle('1D', days.at(-1), state.live);
  const shown = running ? [...days.filter(({ t }) => t < running.t), running] : days;
  return shown && new Map(series.convert(shown, currency, series.TF['1D'].ms).map(({ d, c }) => [d, c]));
}

/** Computes the chart of a long history, which takes several steps. Afterwards `getPortfolioChart` has it. */
export async function loadPortfolioChart(): Promise<void> {
  await series.portfolioStored('1D');
}

export interface Workbook {
  days: TotalRow[];
  months: MonthFigures[];
}

/** Exports the diary as a workbook and reads that workbook again. */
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

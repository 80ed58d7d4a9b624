import { MONEY_EPSILON } from '../ledger/allocation';
import type { ComputedDiary } from '../document/computed-diary';
import { hasDailyResultsInCurrency } from '../document/currencies';
import { getOrCompute } from '../document/get-or-compute';
import { listDayViewsInRange } from '../days/find-views';
import {
  getNetInflowInCurrency,
  convertDollarsAtDayRate,
  getPnlInCurrency,
  getDayReturnInCurrency,
  skipDaysBeforeFirstRate,
  getDayExchangeRate,
} from '../rates/day-in-currency';
import type { Day, DayView, LiveView } from '../types';
import { sum } from '../../foundation/lists';
import { countDaysBetween } from '../../foundation/time/days';

/** The cache of `calculatePeriodStats` is emptied when it contains more results than this. */
const MAX_CACHED_STATS = 60;

export interface MoneyWeightedReturn {
  /**
   * The income divided by the average invested capital, as a fraction. Null if no capital was invested, or if the
   * result would be a loss of more than 100 %.
   */
  mwr: number | null;
  /**
   * The average invested capital, by which the income is divided. Null if the period contains no day with figures, or
   * if none of them has the currency's exchange rate.
   */
  base: number | null;
}

/** A day's return as a fraction (`ret`), and its profit or loss as an amount (`pnl`). */
export interface DayResult {
  d: Day;
  ret: number;
  pnl: number;
}

/** The portfolio's results in a period. Amounts are in the currency `cur`, and returns are fractions. */
export interface PeriodStats extends MoneyWeightedReturn {
  cur: string;
  from: Day;
  to: Day;
  days: number;
  /** The time-weighted return: the daily returns compounded, as a fraction. */
  twr: number;
  pnl: number;
  /** Money brought in, less money taken out. */
  flows: number;
  best: DayResult;
  worst: DayResult;
  /**
   * The maximum drawdown: the deepest fall of the compounded returns below their previous peak, as a fraction that is 0
   * or less.
   */
  maxDd: number;
  /** The number of days with a profit. */
  pos: number;
  /** The number of days with a loss. */
  neg: number;
  /** The standard deviation of the daily returns. It isn't annualized. */
  vol: number;
}

/** The sample standard deviation, or 0 for fewer than two values. */
function stdev(values: readonly number[]): number {
  if (values.length < 2) return 0;
  const mean = sum(values) / values.length;
  return Math.sqrt(sum(values, (value) => (value - mean) ** 2) / (values.length - 1));
}

/**
 * The currency in which results are calculated. This is the dollar if the diary has no daily results in the given
 * currency.
 */
function getFiguresCurrency({ doc }: ComputedDiary, currency: string | null | undefined): string {
  return hasDailyResultsInCurrency(doc.settings, currency) ? currency : 'USD';
}

/**
 * The average invested capital. Money brought in counts from the start of its day, money taken out until the end of its
 * day.
 */
function calculateAverageCapital(dayViews: readonly DayView[], first: DayView, currency: string): number {
  const last = dayViews.at(-1) ?? first;
  const span = countDaysBetween(first.d, last.d) + 1;
  const start =
    (convertDollarsAtDayRate(first, first.usd, currency) ?? 0) -
    (getNetInflowInCurrency(first, currency) ?? 0) -
    (getPnlInCurrency(first, currency) ?? 0);
  const moved = sum(dayViews, (view) => {
    const flow = getNetInflowInCurrency(view, currency);
    return flow ? (flow * (countDaysBetween(view.d, last.d) + Number(flow > 0))) / span : 0;
  });
  return Math.max(0, start) + moved;
}

/**
 * The money-weighted return by the Modified Dietz method: the income divided by the average invested capital. Null if
 * no capital was invested. Also null if the formula gives a loss of more than 100 %, which can happen if much money
 * came in just before a fall in prices.
 */
export function calculateMoneyWeightedReturn(
  computed: ComputedDiary,
  views: readonly DayView[],
  currency?: string | null,
): MoneyWeightedReturn {
  const figuresCurrency = getFiguresCurrency(computed, currency);
  const dayViews = skipDaysBeforeFirstRate(views, figuresCurrency);
  const first = dayViews[0];
  if (!first) return { mwr: null, base: null };
  const base = calculateAverageCapital(dayViews, first, figuresCurrency);
  const income = sum(dayViews, (view) => getPnlInCurrency(view, figuresCurrency));
  return { mwr: base > MONEY_EPSILON && income >= -base ? income / base : null, base };
}

function calculateStats(
  computed: ComputedDiary,
  dayViews: readonly DayView[],
  first: DayView,
  currency: string,
): PeriodStats {
  const results = dayViews.map((view): DayResult => ({
    d: view.d,
    ret: getDayReturnInCurrency(view, currency) ?? 0,
    pnl: getPnlInCurrency(view, currency) ?? 0,
  }));
  const start: DayResult = results[0] ?? { d: first.d, ret: 0, pnl: 0 };
  let best = start;
  let worst = start;
  let index = 1;
  let peak = -Infinity;
  let maxDd = 0;
  for (const day of results) {
    if (day.ret > best.ret) best = day;
    if (day.ret < worst.ret) worst = day;
    index *= 1 + day.ret;
    peak = Math.max(peak, index);
    maxDd = Math.min(maxDd, index / peak - 1);
  }
  return {
    cur: currency,
    from: first.d,
    to: dayViews.at(-1)?.d ?? first.d,
    days: dayViews.length,
    twr: index - 1,
    pnl: sum(results, (day) => day.pnl),
    flows: sum(dayViews, (view) => getNetInflowInCurrency(view, currency)),
    ...calculateMoneyWeightedReturn(computed, dayViews, currency),
    best,
    worst,
    maxDd,
    pos: results.filter((day) => day.pnl >= MONEY_EPSILON).length,
    neg: results.filter((day) => day.pnl <= -MONEY_EPSILON).length,
    vol: stdev(results.map((day) => day.ret)),
  };
}

/**
 * The part of a cache key that stands for today's live figures. They are rounded, so that differences too small to be
 * seen don't change the key.
 */
function createLiveKey(live: LiveView | null | undefined, currency: string): string {
  if (!live) return '';
  const figures = [
    live.usd * 100,
    (live.pnl ?? 0) * 100,
    (live.fx ?? 0) * 1e4,
    live.btcPx ?? 0,
    (getDayExchangeRate(live, currency) ?? 0) * 1e6,
  ];
  return [live.d, ...figures.map(Math.round)].join();
}

/**
 * The results of a period. Null if the period contains no day with figures, or if none of them has the currency's
 * exchange rate.
 */
export function calculatePeriodStats(
  computed: ComputedDiary,
  from?: Day | null,
  to?: Day | null,
  live?: LiveView | null,
  currency?: string | null,
): PeriodStats | null {
  const figuresCurrency = getFiguresCurrency(computed, currency);
  const answers = getOrCompute(computed, 'stats', () => new Map<string, PeriodStats>());
  const key = [figuresCurrency, from, to, createLiveKey(live, figuresCurrency)].join('|');
  const known = answers.get(key);
  if (known) return known;

  const dayViews = skipDaysBeforeFirstRate(listDayViewsInRange(computed, from, to, live), figuresCurrency);
  const first = dayViews[0];
  if (!first) return null;
  const result = calculateStats(computed, dayViews, first, figuresCurrency);
  if (answers.size > MAX_CACHED_STATS) answers.clear();
  answers.set(key, result);
  return result;
}

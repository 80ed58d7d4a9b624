import { MONEY_EPSILON } from '../ledger/allocation';
import type { ComputedDiary } from '../document/computed-diary';
import { ownCur } from '../document/currencies';
import { getOrCompute } from '../document/get-or-compute';
import { rangeViews } from '../days/find-views';
import { getFlowInCurrency, inCur, pnlIn, retIn, skipDaysWithoutRate, getRateOfDay } from '../rates/day-in-currency';
import type { Day, DayView, LiveView } from '../types';
import { sum } from '../../foundation/lists';
import { diffDays } from '../../foundation/time/days';

/** The most results of `stats` that are cached until the next rebuild. */
const MOST_KEPT = 60;

export interface MoneyWeightedReturn {
  /** The income divided by the average invested capital, as a fraction. Null if that would be misleading. */
  mwr: number | null;
  /** The average invested capital. */
  base: number | null;
}

/** The return of a day as a fraction, and its income. */
export interface DayResult {
  d: Day;
  ret: number;
  pnl: number;
}

/** The results of a period in one currency. */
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
  /** The maximum drawdown: the deepest fall of the compounded returns below their previous peak, 0 or less. */
  maxDd: number;
  /** The number of days with a profit, and of days with a loss. */
  pos: number;
  neg: number;
  /** The standard deviation of the daily returns. It isn't annualized. */
  vol: number;
}

/** Sample standard deviation. */
function stdev(values: readonly number[]): number {
  if (values.length < 2) return 0;
  const mean = sum(values) / values.length;
  return Math.sqrt(sum(values, (value) => (value - mean) ** 2) / (values.length - 1));
}

/** The currency of the results. A currency without daily results of its own is shown with those in dollars. */
function figuresIn({ doc }: ComputedDiary, cur: string | null | undefined): string {
  return ownCur(doc.settings, cur) ? cur : 'USD';
}

/**
 * The average invested capital. Money brought in counts from the start of its day, money taken out until the end of its
 * day.
 */
function averageCapital(vs: readonly DayView[], first: DayView, code: string): number {
  const last = vs.at(-1) ?? first;
  const span = diffDays(first.d, last.d) + 1;
  const start =
    (inCur(first, first.usd, code) ?? 0) - (getFlowInCurrency(first, code) ?? 0) - (pnlIn(first, code) ?? 0);
  const moved = sum(vs, (view) => {
    const flow = getFlowInCurrency(view, code);
    return flow ? (flow * (diffDays(view.d, last.d) + Number(flow > 0))) / span : 0;
  });
  return Math.max(0, start) + moved;
}

/**
 * The money-weighted return by the Modified Dietz method: the income divided by the average invested capital.
 * If much money came in just before a fall, the result would be a loss of more than 100 %. There is no return then.
 */
export function mwr(book: ComputedDiary, views: readonly DayView[], cur?: string | null): MoneyWeightedReturn {
  const code = figuresIn(book, cur);
  const vs = skipDaysWithoutRate(views, code);
  const first = vs[0];
  if (!first) return { mwr: null, base: null };
  const base = averageCapital(vs, first, code);
  const income = sum(vs, (view) => pnlIn(view, code));
  return { mwr: base > MONEY_EPSILON && income >= -base ? income / base : null, base };
}

function count(book: ComputedDiary, vs: readonly DayView[], first: DayView, code: string): PeriodStats {
  const results = vs.map((view): DayResult => ({
    d: view.d,
    ret: retIn(view, code) ?? 0,
    pnl: pnlIn(view, code) ?? 0,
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
    cur: code,
    from: first.d,
    to: vs.at(-1)?.d ?? first.d,
    days: vs.length,
    twr: index - 1,
    pnl: sum(results, (day) => day.pnl),
    flows: sum(vs, (view) => getFlowInCurrency(view, code)),
    ...mwr(book, vs, code),
    best,
    worst,
    maxDd,
    pos: results.filter((day) => day.pnl >= MONEY_EPSILON).length,
    neg: results.filter((day) => day.pnl <= -MONEY_EPSILON).length,
    vol: stdev(results.map((day) => day.ret)),
  };
}

/**
 * The part of a cache key that depends on the live view. The figures are rounded, so that differences too small to be
 * seen don't change the key.
 */
function liveKey(live: LiveView | null | undefined, code: string): string {
  if (!live) return '';
  const figures = [
    live.usd * 100,
    (live.pnl ?? 0) * 100,
    (live.fx ?? 0) * 1e4,
    live.btcPx ?? 0,
    (getRateOfDay(live, code) ?? 0) * 1e6,
  ];
  return [live.d, ...figures.map(Math.round)].join();
}

/** The results of a period. Null if no day in it has the currency's exchange rate. */
export function stats(
  book: ComputedDiary,
  from?: Day | null,
  to?: Day | null,
  live?: LiveView | null,
  cur?: string | null,
): PeriodStats | null {
  const code = figuresIn(book, cur);
  const answers = getOrCompute(book, 'stats', () => new Map<string, PeriodStats>());
  const key = [code, from, to, liveKey(live, code)].join('|');
  const known = answers.get(key);
  if (known) return known;

  const vs = skipDaysWithoutRate(rangeViews(book, from, to, live), code);
  const first = vs[0];
  if (!first) return null;
  const result = count(book, vs, first, code);
  if (answers.size > MOST_KEPT) answers.clear();
  answers.set(key, result);
  return result;
}

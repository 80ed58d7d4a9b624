/** Calculates the income and return of a period in the display currency. */
import { calculateTodayChange } from '../../app/kit/today-change';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import type { Day, LiveView } from '../../diary/types';
import { addDays, getStartOfDay, firstOfMonth } from '../../foundation/time/days';
import { series } from '../../market/series';

/**
 * The periods of the return card: the code, the text of the button, and the text that follows the word "return" in the
 * card's heading.
 */
export const RETURN_PERIODS = [
  ['1D', 'День', 'за день'],
  ['1W', 'Неделя', 'за неделю'],
  ['MTD', 'Месяц', 'с начала месяца'],
  ['YTD', 'Год', 'с начала года'],
  ['ALL', 'Всё', 'за всё время'],
] as const;

export type ReturnPeriodCode = (typeof RETURN_PERIODS)[number][0];

export function getReturnPeriodOrToday(code: unknown): (typeof RETURN_PERIODS)[number] {
  return RETURN_PERIODS.find(([knownCode]) => knownCode === code) ?? RETURN_PERIODS[0];
}

function getFirstDay(code: ReturnPeriodCode, today: Day): Day | null {
  switch (code) {
    case '1D':
      return today;
    case '1W':
      return addDays(today, -6);
    case 'MTD':
      return firstOfMonth(today);
    case 'YTD':
      return `${today.slice(0, 4)}-01-01`;
    case 'ALL':
      return null;
  }
}

export interface PnlAndReturn {
  income: number | null;
  /**
   * The return as a fraction; null while it is unknown. For today this is the day's return. For longer periods it is
   * the money-weighted return or, if that is unknown, the time-weighted one.
   */
  ret: number | null;
  /**
   * The time-weighted return (TWR) if it differs visibly from the money-weighted one, otherwise null. Always null for
   * today.
   */
  twr: number | null;
}

/** The sign of a fraction after it is rounded to 0.01%. */
function getRoundedSign(fraction: number): number {
  return Math.sign(Math.round(fraction * 10_000));
}

/** Whether two returns differ by at least one percentage point or have different signs. */
function differsVisibly(mwr: number, twr: number): boolean {
  return getRoundedSign(mwr) !== getRoundedSign(twr) || Math.abs(mwr - twr) >= 0.01 - 1e-12;
}

/**
 * Returns the income and the return of a period in the given currency. For periods longer than today, returns null if
 * the diary has no days in the period, or no exchange rate for any of them. For today, unknown figures are null
 * instead.
 */
export function calculatePnlAndReturn(code: ReturnPeriodCode, live: LiveView, currency: string): PnlAndReturn | null {
  if (code === '1D') return { ...calculateTodayChange(live, currency), twr: null };
  const stats = engine.stats(getFirstDay(code, live.d), null, live, currency);
  if (!stats) return null;
  const { pnl, mwr, twr } = stats;
  return { income: pnl, ret: vc.retOf(stats), twr: mwr !== null && differsVisibly(mwr, twr) ? twr : null };
}

const MAX_POINTS = 120;

/** Reduces a line to at most `maxPoints` evenly chosen points. The first and the last point are always kept. */
export function downsample(points: readonly number[], maxPoints = MAX_POINTS): number[] {
  const last = points.length - 1;
  if (last < maxPoints) return [...points];
  return Array.from({ length: maxPoints }, (_, i) => points[Math.round((i * last) / (maxPoints - 1))] ?? 0);
}

/**
 * Returns today's income as a line: 0, the income at the end of each hour, and the current income. If the hourly prices
 * are unknown, the line has only the first and the last value.
 */
function calculateCumulativePnlToday(live: LiveView, currency: string): number[] {
  const income = engine.pnlIn(live, currency) ?? 0;
  const currentValue = vc.totalIn(live, currency) ?? 0;
  const hours = series.convert(series.portfolioCached('1h', getStartOfDay(live.d)) ?? [], currency);
  const line = [income];
  let laterFlow = 0;
  for (const { c, flow = 0, live: isCurrent } of hours.toReversed()) {
    if (!isCurrent) line.push(income - (currentValue - c - laterFlow));
    laterFlow += flow;
  }
  return [0, ...line.toReversed()];
}

/**
 * Returns the income since the start of the period as a line that begins with 0. It has a value for the end of each day
 * or, if the period is today, of each hour, and ends with the current income. Long periods are reduced to 120 values.
 */
export function calculateCumulativePnl(code: ReturnPeriodCode, live: LiveView, currency: string): number[] {
  if (code === '1D') return calculateCumulativePnlToday(live, currency);
  let sum = 0;
  const days = engine
    .rangeViews(getFirstDay(code, live.d), null, live)
    .map((view) => (sum += engine.pnlIn(view, currency) ?? 0));
  return downsample([0, ...days]);
}

/**
 * Returns 1 for a gain, -1 for a loss, and 0 for an amount that is unknown or rounded to zero. Amounts are rounded to
 * cents, or to six decimals for bitcoin.
 */
export function getSignAfterRounding(amount: number | null, currency: string): -1 | 0 | 1 {
  const units = Math.round((amount ?? 0) * (currency === 'BTC' ? 1e6 : 100));
  return units > 0 ? 1 : units < 0 ? -1 : 0;
}

/** The portfolio's income in each day, week, month, quarter or year. */
import type { DatePeriod } from '../../../app/kit/periods';
import { getPnlInCurrency, getDayReturnInCurrency } from '../../../diary/rates/day-in-currency';
import type { Day, DayView } from '../../../diary/types';
import { getBucketEnd, groupByTimeframe, type AnalyticsTimeframe } from './buckets';
import { sum } from '../../../foundation/lists';

export interface PnlBucket {
  /** The first day of the bucket, which is a day, week, month, quarter or year. */
  b: Day;
  pnl: number;
  /** The figures of those days of the bucket that lie in the selected period. */
  views: readonly DayView[];
}

export function calculatePnlByBucket(
  views: readonly DayView[],
  timeframe: AnalyticsTimeframe,
  currency: string,
): PnlBucket[] {
  return groupByTimeframe(views, timeframe).map(({ b, items }) => ({
    b,
    pnl: sum(items, (view) => getPnlInCurrency(view, currency)),
    views: items,
  }));
}

/**
 * Multiplies the daily returns of a bucket and returns the result as a fraction. It is shown where the return on
 * invested capital can't be calculated, for example because no capital was invested.
 */
export function calculateTimeWeightedReturn({ views }: PnlBucket, currency: string): number {
  return views.reduce((growth, view) => growth * (1 + (getDayReturnInCurrency(view, currency) ?? 0)), 1) - 1;
}

/**
 * Returns the first and last day with figures in the part of a bucket, such as a month, that belongs to the period.
 * Returns null if the whole bucket lies in the period.
 */
export function getDayRangeIfBucketIsPartial(
  { b, views }: PnlBucket,
  timeframe: AnalyticsTimeframe,
  { from, to }: DatePeriod,
): [Day, Day] | null {
  const isPartial = (from !== null && from > b) || (to !== null && to < getBucketEnd(b, timeframe));
  return isPartial ? [views[0]?.d ?? b, views.at(-1)?.d ?? b] : null;
}

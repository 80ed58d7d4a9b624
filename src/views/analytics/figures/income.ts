/** What the portfolio earned in each day, week, month, quarter or year. */
import type { DatePeriod } from '../../../app/kit/periods';
import { pnlIn, retIn } from '../../../diary/rates/day-in-currency';
import type { Day, DayView } from '../../../diary/types';
import { bucketEnd, groupByBucket, type AnalyticsTimeframe } from './buckets';
import { sum } from '../../../foundation/lists';

export interface IncomeBucket {
  b: Day;
  pnl: number;
  /** Its days that lie in the period. */
  views: readonly DayView[];
}

export function calculateIncomeByBucket(
  views: readonly DayView[],
  tf: AnalyticsTimeframe,
  cur: string,
): IncomeBucket[] {
  return groupByBucket(views, tf).map(({ b, items }) => ({
    b,
    pnl: sum(items, (view) => pnlIn(view, cur)),
    views: items,
  }));
}

/** For a bucket in which no capital was at work. */
export function calculateChainedReturn({ views }: IncomeBucket, cur: string): number {
  return views.reduce((grown, view) => grown * (1 + (retIn(view, cur) ?? 0)), 1) - 1;
}

/** The first and the last day of a bucket that the period cuts; null for a whole one. */
export function getPartialBucketRange(
  { b, views }: IncomeBucket,
  tf: AnalyticsTimeframe,
  { from, to }: DatePeriod,
): [Day, Day] | null {
  const cut = (from !== null && from > b) || (to !== null && to < bucketEnd(b, tf));
  return cut ? [views[0]?.d ?? b, views.at(-1)?.d ?? b] : null;
}

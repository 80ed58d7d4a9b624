/**
 * Groups days into weeks, months, quarters and years. Such a group is called a bucket and is identified by its first
 * day.
 */
import type { DatePeriod } from '../../../app/kit/periods';
import type { Value } from '../../../charts/model/types';
import { addMonthsIso } from '../../../diary/staking/schedule';
import type { Day } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { dayStartMs, addDays, diffDays } from '../../../foundation/time/days';
import { fmtDate } from '../../../foundation/time/date-text';

export type AnalyticsTimeframe = 'D' | 'W' | 'M' | 'Q' | 'Y';

/** The approximate length of each timeframe in days, which charts use as the distance between two points. */
export const TF_DAYS: Readonly<Record<AnalyticsTimeframe, number>> = { D: 1, W: 7, M: 30, Q: 91, Y: 365 };
const MONTHS = { M: 1, Q: 3, Y: 12 } as const;
const A_MONDAY = '1900-01-01';

export function within({ from, to }: DatePeriod, day: Day): boolean {
  return (!from || day >= from) && (!to || day <= to);
}

function monthsBefore(day: Day): number {
  return Number(day.slice(5, 7)) - 1;
}

export function bucketOf(day: Day, tf: AnalyticsTimeframe): Day {
  if (tf === 'D') return day;
  if (tf === 'W') return addDays(day, -(diffDays(A_MONDAY, day) % 7));
  const month = monthsBefore(day) - (monthsBefore(day) % MONTHS[tf]) + 1;
  return `${day.slice(0, 4)}-${String(month).padStart(2, '0')}-01`;
}

export function bucketEnd(bucket: Day, tf: AnalyticsTimeframe): Day {
  if (tf === 'D' || tf === 'W') return addDays(bucket, TF_DAYS[tf] - 1);
  return addDays(addMonthsIso(bucket, MONTHS[tf]), -1);
}

export function bucketLabel(bucket: Day, tf: AnalyticsTimeframe): string {
  const year = bucket.slice(0, 4);
  if (tf === 'W') return T('Неделя с {d}', { d: fmtDate(bucket, 'num') });
  if (tf === 'Q') return T('{q} квартал {y}', { q: monthsBefore(bucket) / 3 + 1, y: year });
  return tf === 'Y' ? year : fmtDate(bucket, tf === 'M' ? 'month' : 'long');
}

/** Groups items, which must be sorted by day, into buckets. */
export function groupByBucket<Item extends { d: Day }>(
  items: readonly Item[],
  tf: AnalyticsTimeframe,
): { b: Day; items: Item[] }[] {
  const buckets: { b: Day; items: Item[] }[] = [];
  let end = '';
  for (const item of items) {
    if (item.d > end) {
      const b = bucketOf(item.d, tf);
      end = bucketEnd(b, tf);
      buckets.push({ b, items: [] });
    }
    buckets.at(-1)?.items.push(item);
  }
  return buckets;
}

/** A chart point at the start of its day. */
export interface DayPoint extends Value {
  d: Day;
}

export function createDayPoint(d: Day, v: number | null): DayPoint {
  return { d, t: dayStartMs(d), v };
}

/** Reduces a line to one point for each bucket, with the last known value in it. */
export function byTf(points: DayPoint[], tf: AnalyticsTimeframe): DayPoint[] {
  if (tf === 'D') return points;
  return groupByBucket(points, tf).map(({ b, items }) =>
    createDayPoint(b, items.findLast(({ v }) => v !== null)?.v ?? null),
  );
}

/** The change between the first and the last known value of a period. */
export interface ValueChange {
  /** The first value. */
  a: number;
  /** The last value. */
  b: number;
  /** The difference. */
  d: number;
  /** The change as a fraction; null if the first value is 0. */
  pct: number | null;
}

/** Returns the change between the first and the last known value from `from` to `to`, or null if there is no value. */
export function ends(points: readonly DayPoint[], from: Day | null, to: Day | null): ValueChange | null {
  const period = { from, to };
  const counts = ({ d, v }: DayPoint): boolean => v !== null && within(period, d);
  const a = points.find(counts)?.v;
  const b = points.findLast(counts)?.v;
  return a == null || b == null ? null : { a, b, d: b - a, pct: a ? b / a - 1 : null };
}

/** Days grouped by the calendar. A bucket is named by its first day. */
import type { DatePeriod } from '../../../app/kit/periods';
import type { Value } from '../../../charts/model/types';
import { addMonthsIso } from '../../../diary/staking/schedule';
import type { Day } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { dayStartMs, addDays, diffDays } from '../../../foundation/time/days';
import { fmtDate } from '../../../foundation/time/date-text';

export type AnalyticsTimeframe = 'D' | 'W' | 'M' | 'Q' | 'Y';

/** The step that a chart is told. */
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

/** Items in day order, by their buckets. */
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

/** A point of a line at the start of its day. */
export interface DayPoint extends Value {
  d: Day;
}

export function createDayPoint(d: Day, v: number | null): DayPoint {
  return { d, t: dayStartMs(d), v };
}

/** One point for each bucket: the last value that it has. */
export function byTf(points: DayPoint[], tf: AnalyticsTimeframe): DayPoint[] {
  if (tf === 'D') return points;
  return groupByBucket(points, tf).map(({ b, items }) =>
    createDayPoint(b, items.findLast(({ v }) => v !== null)?.v ?? null),
  );
}

/** From the first value to the last one. */
export interface ValueChange {
  a: number;
  b: number;
  d: number;
  /** Null for a start at 0. */
  pct: number | null;
}

export function ends(points: readonly DayPoint[], from: Day | null, to: Day | null): ValueChange | null {
  const period = { from, to };
  const counts = ({ d, v }: DayPoint): boolean => v !== null && within(period, d);
  const a = points.find(counts)?.v;
  const b = points.findLast(counts)?.v;
  return a == null || b == null ? null : { a, b, d: b - a, pct: a ? b / a - 1 : null };
}

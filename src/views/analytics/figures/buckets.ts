/**
 * Groups days into weeks, months, quarters and years. Such a group is called a bucket and is identified by its first
 * day.
 */
import type { DatePeriod } from '../../../app/kit/periods';
import type { ValuePoint } from '../../../charts/model/types';
import { addMonthsToDay } from '../../../diary/staking/schedule';
import type { Day } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { getStartOfDay, addDays, countDaysBetween } from '../../../foundation/time/days';
import { formatDate } from '../../../foundation/time/date-text';

export type AnalyticsTimeframe = 'D' | 'W' | 'M' | 'Q' | 'Y';

/** The approximate length of each timeframe in days, which charts use as the distance between two points. */
export const DAYS_PER_TIMEFRAME: Readonly<Record<AnalyticsTimeframe, number>> = { D: 1, W: 7, M: 30, Q: 91, Y: 365 };
const MONTHS_PER_BUCKET = { M: 1, Q: 3, Y: 12 } as const;
const A_MONDAY = '1900-01-01';

export function isDayInPeriod({ from, to }: DatePeriod, day: Day): boolean {
  return (!from || day >= from) && (!to || day <= to);
}

function getMonthIndex(day: Day): number {
  return Number(day.slice(5, 7)) - 1;
}

export function getBucketStart(day: Day, timeframe: AnalyticsTimeframe): Day {
  if (timeframe === 'D') return day;
  if (timeframe === 'W') return addDays(day, -(countDaysBetween(A_MONDAY, day) % 7));
  const month = getMonthIndex(day) - (getMonthIndex(day) % MONTHS_PER_BUCKET[timeframe]) + 1;
  return `${day.slice(0, 4)}-${String(month).padStart(2, '0')}-01`;
}

export function getBucketEnd(bucketStart: Day, timeframe: AnalyticsTimeframe): Day {
  if (timeframe === 'D' || timeframe === 'W') return addDays(bucketStart, DAYS_PER_TIMEFRAME[timeframe] - 1);
  return addDays(addMonthsToDay(bucketStart, MONTHS_PER_BUCKET[timeframe]), -1);
}

export function formatBucket(bucketStart: Day, timeframe: AnalyticsTimeframe): string {
  const year = bucketStart.slice(0, 4);
  if (timeframe === 'W') return T('Неделя с {d}', { d: formatDate(bucketStart, 'num') });
  if (timeframe === 'Q') return T('{q} квартал {y}', { q: getMonthIndex(bucketStart) / 3 + 1, y: year });
  return timeframe === 'Y' ? year : formatDate(bucketStart, timeframe === 'M' ? 'month' : 'long');
}

/** Groups items into days, weeks, months, quarters or years. The items must be sorted by day. */
export function groupByTimeframe<Item extends { d: Day }>(
  sortedItems: readonly Item[],
  timeframe: AnalyticsTimeframe,
): { b: Day; items: Item[] }[] {
  const buckets: { b: Day; items: Item[] }[] = [];
  let lastDay = '';
  for (const item of sortedItems) {
    if (item.d > lastDay) {
      const bucketStart = getBucketStart(item.d, timeframe);
      lastDay = getBucketEnd(bucketStart, timeframe);
      buckets.push({ b: bucketStart, items: [] });
    }
    buckets.at(-1)?.items.push(item);
  }
  return buckets;
}

/** A chart point for a day. Its time `t` is the start of the day. */
export interface DayPoint extends ValuePoint {
  d: Day;
}

export function createDayPoint(day: Day, value: number | null): DayPoint {
  return { d: day, t: getStartOfDay(day), v: value };
}

/**
 * Reduces a line to one point for each week, month, quarter or year. The point lies on the first day of this time span
 * and has the last known value in it, or null if there is none. For the timeframe "D", the line stays unchanged.
 */
export function reduceToLastValuePerBucket(points: DayPoint[], timeframe: AnalyticsTimeframe): DayPoint[] {
  if (timeframe === 'D') return points;
  return groupByTimeframe(points, timeframe).map(({ b, items }) =>
    createDayPoint(b, items.findLast(({ v }) => v !== null)?.v ?? null),
  );
}

/** The change between the first and the last known value of a period. */
export interface ValueChange {
  /** The first known value of the period. */
  a: number;
  /** The last known value of the period. */
  b: number;
  /** The last value less the first one. */
  d: number;
  /** The change as a fraction; null if the first value is 0. */
  pct: number | null;
}

/**
 * Returns the change between the first and the last known value in the days from `from` to `to`, or null if no value is
 * known. If `from` or `to` is null, the period has no limit on that side.
 */
export function getChangeInPeriod(points: readonly DayPoint[], from: Day | null, to: Day | null): ValueChange | null {
  const period = { from, to };
  const isInPeriod = ({ d, v }: DayPoint): boolean => v !== null && isDayInPeriod(period, d);
  const firstValue = points.find(isInPeriod)?.v;
  const lastValue = points.findLast(isInPeriod)?.v;
  return firstValue == null || lastValue == null
    ? null
    : { a: firstValue, b: lastValue, d: lastValue - firstValue, pct: firstValue ? lastValue / firstValue - 1 : null };
}

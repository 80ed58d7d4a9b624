import { expect, it } from 'vitest';
import {
  getBucketEnd,
  formatBucket,
  getBucketStart,
  reduceToLastValuePerBucket,
  createDayPoint,
  getChangeInPeriod,
  type AnalyticsTimeframe,
} from './buckets';

it.each<[day: string, tf: AnalyticsTimeframe, first: string, last: string]>([
  ['2024-11-17', 'W', '2024-11-11', '2024-11-17'],
  ['2024-12-30', 'W', '2024-12-30', '2025-01-05'],
  ['2024-02-10', 'M', '2024-02-01', '2024-02-29'],
  ['2024-12-31', 'M', '2024-12-01', '2024-12-31'],
  ['2024-11-15', 'Q', '2024-10-01', '2024-12-31'],
  ['2024-03-31', 'Q', '2024-01-01', '2024-03-31'],
  ['2024-12-31', 'Y', '2024-01-01', '2024-12-31'],
])('%s is in the bucket of the timeframe %s from %s to %s', (day, timeframe, first, last) => {
  expect([getBucketStart(day, timeframe), getBucketEnd(first, timeframe)]).toEqual([first, last]);
});

it('quarters are numbered from one', () => {
  expect(formatBucket('2024-04-01', 'Q')).toBe('2 квартал 2024');
});

/** The points of a chart line, one a day from Friday, 1 March 2024. Null is an unknown value. */
const line = [null, 0, null, 4, 6, null, 9].map((v, i) => createDayPoint(`2024-03-0${i + 1}`, v));

it('a bucket has the last known value of its days', () => {
  expect(reduceToLastValuePerBucket(line.slice(0, 6), 'W')).toEqual([
    createDayPoint('2024-02-26', 0),
    createDayPoint('2024-03-04', 6),
  ]);
  expect(reduceToLastValuePerBucket(line.slice(0, 1), 'M')).toEqual([createDayPoint('2024-03-01', null)]);
});

it('the change in a period is measured from its first known value to its last', () => {
  expect(getChangeInPeriod(line, '2024-03-03', '2024-03-06')).toEqual({ a: 4, b: 6, d: 2, pct: 0.5 });
  expect(getChangeInPeriod(line, null, null)).toEqual({ a: 0, b: 9, d: 9, pct: null });
  expect(getChangeInPeriod(line, '2024-03-06', '2024-03-06')).toBeNull();
});

/** The part of a daily history that a chart shows. */
import type { DayValue } from './types';
import { dayNow, addDays } from '../../foundation/time/days';

const DAYS = new Map([
  ['1M', 30],
  ['3M', 90],
  ['1Y', 365],
  ['4Y', 1460],
]);

/** Empty for the whole history. */
export function getRangeStartDay(range: string): string {
  const days = DAYS.get(range);
  return days ? addDays(dayNow(), -days) : '';
}

/** A line needs two points: where the range has fewer, they are the last two. */
export function inRange(rows: readonly DayValue[], range: string): DayValue[] {
  const first = getRangeStartDay(range);
  const within = rows.filter(([day]) => day >= first);
  return within.length < 2 ? rows.slice(-2) : within;
}

/** Of at least one row; among equal values the earliest. */
export function findLowestAndHighest(rows: readonly DayValue[]): { lowest: DayValue; highest: DayValue } {
  return {
    lowest: rows.reduce((found, row) => (row[1] < found[1] ? row : found)),
    highest: rows.reduce((found, row) => (row[1] > found[1] ? row : found)),
  };
}

/** Selects the part of a daily history that a chart shows. */
import type { DayValue } from './types';
import { getToday, addDays } from '../../foundation/time/days';

const DAYS_BY_RANGE = new Map([
  ['1M', 30],
  ['3M', 90],
  ['1Y', 365],
  ['4Y', 1460],
]);

/** Returns the first day of a chart's range; an empty text for the whole history. */
export function getRangeStartDay(range: string): string {
  const days = DAYS_BY_RANGE.get(range);
  return days ? addDays(getToday(), -days) : '';
}

/**
 * Returns the days within a chart's range. When there are fewer than two, returns the last two, because a line needs
 * two points.
 */
export function filterByRange(rows: readonly DayValue[], range: string): DayValue[] {
  const first = getRangeStartDay(range);
  const within = rows.filter(([day]) => day >= first);
  return within.length < 2 ? rows.slice(-2) : within;
}

/** Returns the rows with the lowest and the highest value, the earliest among equal ones. Needs at least one row. */
export function findLowestAndHighest(rows: readonly DayValue[]): { lowest: DayValue; highest: DayValue } {
  return {
    lowest: rows.reduce((found, row) => (row[1] < found[1] ? row : found)),
    highest: rows.reduce((found, row) => (row[1] > found[1] ? row : found)),
  };
}

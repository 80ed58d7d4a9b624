import { diffDays } from '../../foundation/time/days';
import type { Day } from '../types';
import { findLastIndexUpTo } from './search-by-day';

export interface DayPrice {
  d: Day;
  p: number;
}

/** What a price of another day comes to on the one that is asked about. */
export type PriceAdjustment = (price: DayPrice) => number;

/**
 * What something was worth on a day. Between two days with a known price it went its way evenly, so that no single day has
 * the gain of a year; before them all it was worth the first, and after them the last. 0 when none is known.
 * `others` tell of days that `known` lacks.
 */
export function interpolatePrice(
  known: readonly DayPrice[],
  day: Day,
  others: readonly DayPrice[] = [],
  turned: PriceAdjustment = ({ p }) => p,
): number {
  const place = findLastIndexUpTo(known, day);
  let [before, after] = [known[place], known[place + 1]];
  // Of most days the price is known.
  if (before?.d === day) return before.p;
  const other = findLastIndexUpTo(others, day);
  const [otherBefore, otherAfter] = [others[other], others[other + 1]];
  if (otherBefore && !(before && before.d >= otherBefore.d)) before = otherBefore;
  if (otherAfter && !(after && after.d <= otherAfter.d)) after = otherAfter;
  const only = before ?? after;
  if (!before || !after || before.d === day) return only ? turned(only) : 0;
  const [from, to] = [turned(before), turned(after)];
  return from * (to / from) ** (diffDays(before.d, day) / diffDays(before.d, after.d));
}

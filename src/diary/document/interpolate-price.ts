import { countDaysBetween } from '../../foundation/time/days';
import type { Day } from '../types';
import { findLastIndexUpTo } from './search-by-day';

/** The price of an asset on one day, not adjusted for later share splits. */
export interface DayPrice {
  d: Day;
  p: number;
}

/** Adjusts a price of another day for the share splits between that day and the requested day. */
export type PriceAdjustment = (price: DayPrice) => number;

/**
 * The price of an asset on a day, interpolated between the known prices before and after it. The price changes by the
 * same percentage every day, so that no single day gets the whole gain. If there are only earlier or only later prices,
 * the nearest one is used; if there are none, the result is 0. `otherPrices` are used for days that `prices` lacks.
 */
export function interpolatePrice(
  prices: readonly DayPrice[],
  day: Day,
  otherPrices: readonly DayPrice[] = [],
  adjustPrice: PriceAdjustment = ({ p }) => p,
): number {
  const place = findLastIndexUpTo(prices, day);
  let [before, after] = [prices[place], prices[place + 1]];
  // Most days have a known price, so this is checked first.
  if (before?.d === day) return before.p;
  const other = findLastIndexUpTo(otherPrices, day);
  const [otherBefore, otherAfter] = [otherPrices[other], otherPrices[other + 1]];
  if (otherBefore && !(before && before.d >= otherBefore.d)) before = otherBefore;
  if (otherAfter && !(after && after.d <= otherAfter.d)) after = otherAfter;
  const only = before ?? after;
  if (!before || !after || before.d === day) return only ? adjustPrice(only) : 0;
  const [from, to] = [adjustPrice(before), adjustPrice(after)];
  return from * (to / from) ** (countDaysBetween(before.d, day) / countDaysBetween(before.d, after.d));
}

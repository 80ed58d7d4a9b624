/** The two traditions that follow the city's real clock: the gun at noon, and fireworks on the city's birthday. */
import { type CityTime, getDateNumber } from '../time';

export type CityTradition = 'noon' | 'birthday';

const BIRTHDAY = 527;

/**
 * Returns the traditions that are due now and haven't taken place today, and records today's date for them in `kept`.
 * `byTheClock` is false if the user has fixed the time of day; the noon gun doesn't fire then.
 */
export function takeDueTraditions(
  kept: Map<CityTradition, number>,
  time: CityTime,
  byTheClock: boolean,
): CityTradition[] {
  const date = getDateNumber(time);
  const now: CityTradition[] = [];
  if (byTheClock && time.h === 12 && time.m === 0) now.push('noon');
  if (date === BIRTHDAY && time.h >= 21) now.push('birthday');
  const due = now.filter((custom) => kept.get(custom) !== date);
  for (const custom of due) kept.set(custom, date);
  return due;
}

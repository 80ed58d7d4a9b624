/** The city keeps two customs by its own clock: the gun at noon, and the salute on its birthday. */
import { type CityTime, dateOf } from '../time';

export type Custom = 'noon' | 'birthday';

const BIRTHDAY = 527;

/** `kept` holds the date on which each was last kept, and learns of those answered. */
export function customsDue(kept: Map<Custom, number>, time: CityTime, byTheClock: boolean): Custom[] {
  const date = dateOf(time);
  const now: Custom[] = [];
  if (byTheClock && time.h === 12 && time.m === 0) now.push('noon');
  if (date === BIRTHDAY && time.h >= 21) now.push('birthday');
  const due = now.filter((custom) => kept.get(custom) !== date);
  for (const custom of due) kept.set(custom, date);
  return due;
}

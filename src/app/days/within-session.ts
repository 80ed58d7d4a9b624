/** What something cost within an exchange's day of which only a few prices are known. */
import type { Ms } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import type { StoredRow } from '../../market/bars/rows';
import type { Session } from '../../market/shares/opening-hours';

/** Longer than an exchange's holidays. */
export const CLOSURE = 10 * DAY;

/** From one price to another, where nobody knows the way between. */
export function straight(from: number, to: number, part: number): number {
  return from + (to - from) * Math.min(1, part);
}

/**
 * What something cost at a moment, by the candle of its exchange's day, or of the last one before. `session`: the last one that had
 * begun by then.
 */
export function priceWithin([t, opened, , , closed]: StoredRow, { date, start, end }: Session, moment: Ms): number {
  // On a holiday it is the close before.
  return t < Date.parse(date) ? closed : straight(opened, closed, (moment - start) / (end - start));
}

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

/** How much of a session had been traded by a moment, in weekday's time. */
export function tradedBy({ hours }: Session, moment: Ms): Ms {
  return hours.reduce((sum, [from, to, pace]) => sum + Math.max(0, Math.min(moment, to) - from) * pace, 0);
}

/** A moment of the session, so much of its trade before another one. */
export function tradedBefore(session: Session, moment: Ms, earlier: Ms): Ms {
  let left = tradedBy(session, moment) - earlier;
  for (const [from, to, pace] of session.hours) {
    if (left <= (to - from) * pace) return from + Math.max(0, left) / pace;
    left -= (to - from) * pace;
  }
  return session.end;
}

/**
 * On a straight way between two prices nobody knows what it really cost: about as little as if it had been told last so long before.
 * `since`, `until`: how far away both are.
 */
export function doubtOf(since: Ms, until: Ms): Ms {
  return until > 0 ? (since * until) / (since + until) : 0;
}

/** What something cost at a moment, and of how early a price tells about as well. */
export type Told = Readonly<{ p: number; at: Ms }>;

/** Within a session, between its first price and the last one, which is of `until`. */
export function between(session: Session, moment: Ms, opened: number, last: number, until: Ms = session.end): Told {
  const [through, whole] = [tradedBy(session, moment), tradedBy(session, until)];
  const doubt = doubtOf(through, whole - through);
  return { p: straight(opened, last, through / whole), at: tradedBefore(session, moment, doubt) };
}

/**
 * What something cost at a moment, by the candle of its exchange's day, or of the last one before. `session`: the last one that had
 * begun by then.
 */
export function priceWithin([t, opened, , , closed]: StoredRow, session: Session, moment: Ms): Told {
  // On a holiday it is the close before.
  return t < Date.parse(session.date) ? { p: closed, at: moment } : between(session, moment, opened, closed);
}

/** What something cost within an exchange's day of which only a few prices are known. */
import type { EpochMilliseconds } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import type { StoredRow } from '../../market/bars/candle-rows';
import type { ExchangeSession } from '../../market/shares/opening-hours';

/** Longer than an exchange's holidays. */
export const MAX_MARKET_CLOSURE = 10 * DAY;

/** From one price to another, where nobody knows the way between. */
export function interpolateLinear(from: number, to: number, part: number): number {
  return from + (to - from) * Math.min(1, part);
}

/** How much of a session had been traded by a moment, in weekday's time. */
export function getElapsedTradingTime({ hours }: ExchangeSession, moment: EpochMilliseconds): EpochMilliseconds {
  return hours.reduce((sum, [from, to, pace]) => sum + Math.max(0, Math.min(moment, to) - from) * pace, 0);
}

/** A moment of the session, so much of its trade before another one. */
export function subtractTradingTime(
  session: ExchangeSession,
  moment: EpochMilliseconds,
  earlier: EpochMilliseconds,
): EpochMilliseconds {
  let left = getElapsedTradingTime(session, moment) - earlier;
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
export function estimatePriceAge(since: EpochMilliseconds, until: EpochMilliseconds): EpochMilliseconds {
  return until > 0 ? (since * until) / (since + until) : 0;
}

/** What something cost at a moment, and of how early a price tells about as well. */
export type EstimatedPrice = Readonly<{ p: number; at: EpochMilliseconds }>;

/** Within a session, between its first price and the last one, which is of `until`. */
export function estimatePriceInSession(
  session: ExchangeSession,
  moment: EpochMilliseconds,
  opened: number,
  last: number,
  until: EpochMilliseconds = session.end,
): EstimatedPrice {
  const [through, whole] = [getElapsedTradingTime(session, moment), getElapsedTradingTime(session, until)];
  const doubt = estimatePriceAge(through, whole - through);
  return { p: interpolateLinear(opened, last, through / whole), at: subtractTradingTime(session, moment, doubt) };
}

/**
 * What something cost at a moment, by the candle of its exchange's day, or of the last one before. `session`: the last one that had
 * begun by then.
 */
export function estimatePriceFromCandle(
  [t, opened, , , closed]: StoredRow,
  session: ExchangeSession,
  moment: EpochMilliseconds,
): EstimatedPrice {
  // On a holiday it is the close before.
  return t < Date.parse(session.date)
    ? { p: closed, at: moment }
    : estimatePriceInSession(session, moment, opened, closed);
}

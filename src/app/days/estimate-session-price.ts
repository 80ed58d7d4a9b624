/** Estimates prices within an exchange's session of which only a few prices are known. */
import type { EpochMilliseconds } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import type { StoredRow } from '../../market/bars/candle-rows';
import type { ExchangeSession } from '../../market/shares/opening-hours';

/** How long an exchange can be closed at most, with all its holidays. */
export const MAX_MARKET_CLOSURE = 10 * DAY;

/** Interpolates between two prices. `fraction` goes from 0 to 1. */
export function interpolateLinear(from: number, to: number, part: number): number {
  return from + (to - from) * Math.min(1, part);
}

/**
 * How much of a session's trading time had passed by a moment. Hours with less trade, as at weekends, count for less.
 */
export function getElapsedTradingTime({ hours }: ExchangeSession, moment: EpochMilliseconds): EpochMilliseconds {
  return hours.reduce((sum, [from, to, pace]) => sum + Math.max(0, Math.min(moment, to) - from) * pace, 0);
}

/** The moment of a session that lies the given trading time before another moment. */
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
 * The age that an interpolated price counts as having: the farther away the known prices on both sides are, the less
 * certain it is. The parameters are the times since the price before and until the price after.
 */
export function estimatePriceAge(since: EpochMilliseconds, until: EpochMilliseconds): EpochMilliseconds {
  return until > 0 ? (since * until) / (since + until) : 0;
}

/** An estimated price. `at` is the moment as of which it counts: the less certain the estimate, the earlier. */
export type EstimatedPrice = Readonly<{ p: number; at: EpochMilliseconds }>;

/** Estimates a price between a session's opening price and its last one, which was reported at `lastPriceAt`. */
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
 * Estimates the price at a moment from a daily candle: that of the session's day, else the last one before. `session`
 * is the last one that had begun by the moment.
 */
export function estimatePriceFromCandle(
  [t, opened, , , closed]: StoredRow,
  session: ExchangeSession,
  moment: EpochMilliseconds,
): EstimatedPrice {
  // On a holiday the last close before still holds.
  return t < Date.parse(session.date)
    ? { p: closed, at: moment }
    : estimatePriceInSession(session, moment, opened, closed);
}

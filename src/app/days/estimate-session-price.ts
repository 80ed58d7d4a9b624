/** Estimates prices within an exchange's session of which only a few prices are known. */
import type { EpochMilliseconds } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import type { StoredCandleRow } from '../../market/bars/candle-rows';
import type { ExchangeSession } from '../../market/shares/opening-hours';

/** How long an exchange can be closed at most, with all its holidays. */
export const MAX_MARKET_CLOSURE = 10 * DAY;

/** Interpolates between two prices. `fraction` goes from 0 to 1. */
export function interpolateLinear(from: number, to: number, fraction: number): number {
  return from + (to - from) * Math.min(1, fraction);
}

/**
 * How much of a session's trading time had passed by a moment. Hours with less trade, as at weekends, count for less.
 */
export function getElapsedTradingTime({ hours }: ExchangeSession, moment: EpochMilliseconds): EpochMilliseconds {
  return hours.reduce((sum, [from, to, weight]) => sum + Math.max(0, Math.min(moment, to) - from) * weight, 0);
}

/** The moment of a session that lies the given trading time before another moment. */
export function subtractTradingTime(
  session: ExchangeSession,
  moment: EpochMilliseconds,
  duration: EpochMilliseconds,
): EpochMilliseconds {
  let left = getElapsedTradingTime(session, moment) - duration;
  for (const [from, to, weight] of session.hours) {
    if (left <= (to - from) * weight) return from + Math.max(0, left) / weight;
    left -= (to - from) * weight;
  }
  return session.end;
}

/**
 * The age that an interpolated price counts as having: the farther away the known prices on both sides are, the less
 * certain it is. The parameters are the times since the price before and until the price after.
 */
export function estimateInterpolatedPriceAge(
  sincePrevious: EpochMilliseconds,
  untilNext: EpochMilliseconds,
): EpochMilliseconds {
  return untilNext > 0 ? (sincePrevious * untilNext) / (sincePrevious + untilNext) : 0;
}

/** An estimated price. `at` is the moment as of which it counts: the less certain the estimate, the earlier. */
export type EstimatedPrice = Readonly<{ p: number; at: EpochMilliseconds }>;

/** Estimates a price between a session's opening price and its last one, which was reported at `lastPriceAt`. */
export function estimatePriceInSession(
  session: ExchangeSession,
  moment: EpochMilliseconds,
  openPrice: number,
  lastPrice: number,
  lastPriceAt: EpochMilliseconds = session.end,
): EstimatedPrice {
  const [elapsed, total] = [getElapsedTradingTime(session, moment), getElapsedTradingTime(session, lastPriceAt)];
  const age = estimateInterpolatedPriceAge(elapsed, total - elapsed);
  return { p: interpolateLinear(openPrice, lastPrice, elapsed / total), at: subtractTradingTime(session, moment, age) };
}

/**
 * Estimates the price at a moment from a daily candle: that of the session's day, else the last one before. `session`
 * is the last one that had begun by the moment.
 */
export function estimatePriceFromCandle(
  [t, openPrice, , , closePrice]: StoredCandleRow,
  session: ExchangeSession,
  moment: EpochMilliseconds,
): EstimatedPrice {
  // On a holiday the last close before still holds.
  return t < Date.parse(session.date)
    ? { p: closePrice, at: moment }
    : estimatePriceInSession(session, moment, openPrice, closePrice);
}

/** Estimates what an asset cost at a moment of a trading session, from the few prices of the session that are known. */
import type { EpochMilliseconds } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import type { StoredCandleRow } from '../../market/bars/candle-rows';
import type { ExchangeSession } from '../../market/shares/opening-hours';

/** How long an exchange can be closed at most, with all its holidays. */
export const MAX_MARKET_CLOSURE = 10 * DAY;

/** Interpolates between two prices. `fraction` goes from 0 to 1; larger values count as 1. */
export function interpolateLinear(from: number, to: number, fraction: number): number {
  return from + (to - from) * Math.min(1, fraction);
}

/**
 * How much of a session's trading time had passed by a moment, in milliseconds. Hours with less trade, as at weekends,
 * count for less.
 */
export function getWeightedElapsedTradingMs({ hours }: ExchangeSession, moment: EpochMilliseconds): EpochMilliseconds {
  return hours.reduce((sum, [from, to, weight]) => sum + Math.max(0, Math.min(moment, to) - from) * weight, 0);
}

/** The moment of a session that lies the given trading time before another moment. */
export function subtractWeightedTradingTime(
  session: ExchangeSession,
  moment: EpochMilliseconds,
  weightedTradingMs: EpochMilliseconds,
): EpochMilliseconds {
  let left = getWeightedElapsedTradingMs(session, moment) - weightedTradingMs;
  for (const [from, to, weight] of session.hours) {
    if (left <= (to - from) * weight) return from + Math.max(0, left) / weight;
    left -= (to - from) * weight;
  }
  return session.end;
}

/**
 * The age of an interpolated price, in milliseconds, for comparing it with other prices. The age is greater the farther
 * away the known prices before and after it are.
 */
export function estimateInterpolatedPriceUncertaintyMs(
  msSincePreviousPrice: EpochMilliseconds,
  msUntilNextPrice: EpochMilliseconds,
): EpochMilliseconds {
  return msUntilNextPrice > 0
    ? (msSincePreviousPrice * msUntilNextPrice) / (msSincePreviousPrice + msUntilNextPrice)
    : 0;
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
  const [elapsed, total] = [
    getWeightedElapsedTradingMs(session, moment),
    getWeightedElapsedTradingMs(session, lastPriceAt),
  ];
  const age = estimateInterpolatedPriceUncertaintyMs(elapsed, total - elapsed);
  return {
    p: interpolateLinear(openPrice, lastPrice, elapsed / total),
    at: subtractWeightedTradingTime(session, moment, age),
  };
}

/**
 * Estimates the price at a moment from a daily candle: the candle of the session's day or, after a holiday, the last
 * one before. `session` is the last trading session that had begun by then.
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

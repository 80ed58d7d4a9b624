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
 * How much of a session's trading time had passed at `moment`, in milliseconds. Hours with little trade, for example at
 * weekends, count for less.
 */
export function getWeightedElapsedTradingMs({ hours }: ExchangeSession, moment: EpochMilliseconds): EpochMilliseconds {
  return hours.reduce((sum, [from, to, weight]) => sum + Math.max(0, Math.min(moment, to) - from) * weight, 0);
}

/**
 * Returns the moment that lies the given trading time before `moment`, but not before the session began. Trading time
 * is measured as in `getWeightedElapsedTradingMs`.
 */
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
 * How uncertain an interpolated price is, in milliseconds. The value can be compared with the age of other prices. The
 * farther away the known prices before and after it are, the greater the value.
 */
export function estimateInterpolatedPriceUncertaintyMs(
  msSincePreviousPrice: EpochMilliseconds,
  msUntilNextPrice: EpochMilliseconds,
): EpochMilliseconds {
  return msUntilNextPrice > 0
    ? (msSincePreviousPrice * msUntilNextPrice) / (msSincePreviousPrice + msUntilNextPrice)
    : 0;
}

/**
 * An estimated price `p`. Of several prices that may still change, the one with the latest time `at` is used. A less
 * certain estimate therefore gets an earlier time.
 */
export type EstimatedPrice = Readonly<{ p: number; at: EpochMilliseconds }>;

/**
 * Estimates the price at `moment` from the session's opening price and a later price, which was reported at
 * `lastPriceAt`.
 */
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
 * Estimates the price at `moment` from a daily candle. `session` is the last trading session that had begun by then. If
 * the session's day was a holiday, the candle is from an earlier day, and the candle's closing price is returned.
 */
export function estimatePriceFromCandle(
  [t, openPrice, , , closePrice]: StoredCandleRow,
  session: ExchangeSession,
  moment: EpochMilliseconds,
): EstimatedPrice {
  // On a holiday, the closing price of the last trading day is still valid.
  return t < Date.parse(session.date)
    ? { p: closePrice, at: moment }
    : estimatePriceInSession(session, moment, openPrice, closePrice);
}

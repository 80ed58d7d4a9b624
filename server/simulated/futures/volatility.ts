/** The volatility and direction of a price, on which simulated trades and liquidations depend. */
import { HOUR, MINUTE } from '../../../src/foundation/time/durations';
import type { PriceSeries } from '../coins';

/**
 * Returns the volatility of an hour, measured by its highest and lowest price. 1 stands for a typical difference of 0.8
 * percent.
 */
export function getHourlyVolatilityVersusTypical(prices: PriceSeries, hourStart: number): number {
  const { h, l } = prices.bar(hourStart, hourStart + HOUR);
  return (h / l - 1) / 0.008;
}

/**
 * Estimates the price at a moment from the open and close of the candle around it. This is much faster than calculating
 * the exact price of a second.
 */
export function interpolatePriceWithinCandle(
  prices: PriceSeries,
  time: number,
  candleMs = MINUTE,
): { price: number; rising: boolean } {
  const start = Math.floor(time / candleMs) * candleMs;
  const { o, c } = prices.bar(start, start + candleMs);
  return { price: o + ((c - o) * (time - start)) / candleMs, rising: c >= o };
}

/** What the price was doing, for the events that follow it. */
import { HOUR, MINUTE } from '../../../src/foundation/time/durations';
import type { PriceSeries } from '../coins';

/** How wild an hour was: 1 is usual. */
export function getHourlyVolatility(path: PriceSeries, start: number): number {
  const { h, l } = path.bar(start, start + HOUR);
  return (h / l - 1) / 0.008;
}

/** Along the line of a minute or an hour, which costs a good deal less than the second's own price. */
export function estimatePriceAt(path: PriceSeries, at: number, bar = MINUTE): { price: number; rising: boolean } {
  const start = Math.floor(at / bar) * bar;
  const { o, c } = path.bar(start, start + bar);
  return { price: o + ((c - o) * (at - start)) / bar, rising: c >= o };
}

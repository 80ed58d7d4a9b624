/** Live prices by instrument key, which consists of the data source, a colon and the symbol. */
import type { TimedPrice } from '../../market/archive/price-changes';
import { candles } from '../../market/candles';
import { ticks } from '../../market/ticks';
import { getRealTimePriceFeed } from '../../market/ticks/real-time-price';
import { isPriceAwaitingSplitCheck } from './split-guard';

export function splitInstrumentKey(instrumentKey: string): [source: string, symbol: string] | null {
  const colon = instrumentKey.indexOf(':');
  return colon > 0 ? [instrumentKey.slice(0, colon), instrumentKey.slice(colon + 1)] : null;
}

export function getLatestPriceEvenIfSplitSuspected(instrumentKey: string): TimedPrice | null {
  const parts = splitInstrumentKey(instrumentKey);
  return parts && getRealTimePriceFeed(candles.instrument(...parts)).latest;
}

/**
 * Returns an instrument's last price and its time. Null if no price is known, or while the price is on hold because of
 * a possible share split.
 */
export function getLastPriceUnlessSplitSuspected(instrumentKey: string): TimedPrice | null {
  return isPriceAwaitingSplitCheck(instrumentKey) ? null : getLatestPriceEvenIfSplitSuspected(instrumentKey);
}

/**
 * Returns an instrument's last price. Null if no price is known, or while the price is on hold because of a possible
 * share split.
 */
export function getTradablePrice(instrumentKey: string): number | null {
  return getLastPriceUnlessSplitSuspected(instrumentKey)?.p ?? null;
}

/** Subscribes to the live trades of instruments, so that their prices are as current as on a chart. */
export class LivePriceSubscriptions {
  private unsubscribers = new Map<string, () => void>();

  set(keys: readonly string[]): void {
    const old = this.unsubscribers;
    this.unsubscribers = new Map(keys.map((key) => [key, old.get(key) ?? subscribeToPrice(key)]));
    for (const [key, unsubscribe] of old) if (!this.unsubscribers.has(key)) unsubscribe();
  }
}

function subscribeToPrice(key: string): () => void {
  const parts = splitInstrumentKey(key);
  const instrument = parts && candles.instrument(...parts);
  return instrument && ticks.supports(instrument)
    ? getRealTimePriceFeed(instrument).subscribeToMoves(() => {})
    : () => {};
}

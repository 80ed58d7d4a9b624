/** Functions for the last candle, which isn't complete yet. */
import { isOlderThan } from '../../../foundation/time/age';
import { MINUTE } from '../../../foundation/time/durations';
import type { TimedPrice } from '../../../market/archive/price-changes';
import { align, type ChartTimeframe, getCandleEnd } from '../../../market/bars/timeframes';
import type { Candle } from '../../model/types';

/**
 * Whether a price is recent enough to update a candle. The last price of a market stays stored after the app has
 * stopped fetching it.
 */
export function isRecentQuote({ ts }: TimedPrice): boolean {
  return !isOlderThan(ts, MINUTE);
}

/** This is longer than the longest interval that the user can set for fetching prices. */
const MAX_COIN_PRICE_AGE_MS = 35_000;
/** A share's price has the time of its last trade, and there may be none for minutes. */
const MAX_SHARE_PRICE_AGE_MS = 5 * MINUTE;

/**
 * Whether a price is recent enough for demo trading. Prices stop while the device sleeps, is offline or hides the page;
 * trading at an old one would be a gain without risk.
 */
export function isFreshEnoughToTrade(priceAt: number | null | undefined, source = ''): boolean {
  return !isOlderThan(priceAt, source === 'tv' ? MAX_SHARE_PRICE_AGE_MS : MAX_COIN_PRICE_AGE_MS);
}

export function withNewClose(candle: Candle, price: number): Candle {
  return { ...candle, c: price, h: Math.max(candle.h, price), l: Math.min(candle.l, price) };
}

export function isWithinCandle(moment: number, candle: Candle, tf: ChartTimeframe): boolean {
  return moment >= candle.t && moment < getCandleEnd(candle.t, tf);
}

/**
 * Returns the last candle updated with a price, or a new candle if the price belongs to the next one. Returns null for
 * any other moment.
 */
export function moveCandleToPrice(last: Candle, price: number, moment: number, tf: ChartTimeframe): Candle | null {
  if (isWithinCandle(moment, last, tf)) return withNewClose(last, price);
  const t = align(moment, tf);
  return t === align(getCandleEnd(last.t, tf), tf)
    ? withNewClose({ t, o: last.c, h: last.c, l: last.c, c: last.c }, price)
    : null;
}

/**
 * Replaces candles that were made of live prices with those of the data source, which have exact highs, lows and
 * volumes. The last candle keeps its newer close.
 */
export function replaceWithSourceCandles(shown: readonly Candle[], sourceCandles: readonly Candle[]): Candle[] {
  const byTime = new Map(sourceCandles.map((candle) => [candle.t, candle]));
  return shown.map((candle, i) => {
    const sourceCandle = byTime.get(candle.t);
    if (!sourceCandle) return candle;
    return i < shown.length - 1 ? sourceCandle : [candle.h, candle.l, candle.c].reduce(withNewClose, sourceCandle);
  });
}

/** Functions that update the last candle, which isn't complete yet, and that check whether a price is recent enough. */
import { isOlderThan } from '../../../foundation/time/age';
import { MINUTE } from '../../../foundation/time/durations';
import type { TimedPrice } from '../../../market/archive/price-changes';
import { type ChartTimeframe, getCandleEnd } from '../../../market/bars/timeframes';
import type { Candle } from '../../model/types';

/**
 * Whether a price is recent enough to update a candle. The last price of a market stays stored after the app has
 * stopped fetching it.
 */
export function isPriceFromLastMinute({ ts: priceTime }: TimedPrice): boolean {
  return !isOlderThan(priceTime, MINUTE);
}

/**
 * The maximum age of a coin's price for demo trading. It is longer than the longest interval that the user can set for
 * fetching prices.
 */
const MAX_COIN_PRICE_AGE_MS = 35_000;
/**
 * The maximum age of a share's price for demo trading. The age is counted from the last trade on the stock exchange,
 * and there may be no trade for minutes.
 */
const MAX_SHARE_PRICE_AGE_MS = 5 * MINUTE;

/**
 * Whether a price is recent enough for demo trading. Prices stop while the device sleeps, is offline or hides the page;
 * trading at an old one would be a gain without risk.
 */
export function isPriceFreshEnoughToTrade(priceTime: number | null | undefined, dataSource = ''): boolean {
  return !isOlderThan(priceTime, dataSource === 'tv' ? MAX_SHARE_PRICE_AGE_MS : MAX_COIN_PRICE_AGE_MS);
}

export function applyPriceToCandle(candle: Candle, price: number): Candle {
  return { ...candle, c: price, h: Math.max(candle.h, price), l: Math.min(candle.l, price) };
}

export function isWithinCandle(time: number, candle: Candle, timeframe: ChartTimeframe): boolean {
  return time >= candle.t && time < getCandleEnd(candle.t, timeframe);
}

/**
 * Returns the last candle updated with a price, or a new candle if the price belongs to the next one. Returns null if
 * the price is older than the last candle or later than the next one.
 */
export function updateOrStartCandle(
  lastCandle: Candle,
  price: number,
  time: number,
  timeframe: ChartTimeframe,
): Candle | null {
  if (isWithinCandle(time, lastCandle, timeframe)) return applyPriceToCandle(lastCandle, price);
  const { c } = lastCandle;
  const next = { t: getCandleEnd(lastCandle.t, timeframe), o: c, h: c, l: c, c };
  return isWithinCandle(time, next, timeframe) ? applyPriceToCandle(next, price) : null;
}

/**
 * Replaces candles that were made of live prices with those of the data source, which have exact highs, lows and
 * volumes. The last candle keeps its newer close.
 */
export function replaceLiveWithDownloadedCandles(
  shownCandles: readonly Candle[],
  downloadedCandles: readonly Candle[],
): Candle[] {
  const byTime = new Map(downloadedCandles.map((candle) => [candle.t, candle]));
  return shownCandles.map((candle, i) => {
    const downloadedCandle = byTime.get(candle.t);
    if (!downloadedCandle) return candle;
    return i < shownCandles.length - 1
      ? downloadedCandle
      : [candle.h, candle.l, candle.c].reduce(applyPriceToCandle, downloadedCandle);
  });
}

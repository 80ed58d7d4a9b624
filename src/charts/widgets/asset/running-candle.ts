/** The candle that is still open. */
import { isOlderThan } from '../../../foundation/time/age';
import { MINUTE } from '../../../foundation/time/durations';
import type { TimedPrice } from '../../../market/archive/price-changes';
import { align, type ChartTimeframe, getCandleEnd } from '../../../market/bars/timeframes';
import type { Candle } from '../../model/types';

/** The app keeps the last quote of a market that it no longer asks: hours old, it may still lie in a long candle. */
export function isRecentQuote({ ts }: TimedPrice): boolean {
  return !isOlderThan(ts, MINUTE);
}

/** Outlasts the longest pause that the price loop can be set to. */
const COIN_LASTS_MS = 35_000;
/** A share's price is as old as its last trade, and there may be none for minutes. */
const SHARE_LASTS_MS = 5 * MINUTE;

/**
 * Whether a price of that moment may be traded at. Prices stop while the device sleeps, has no connection or hides the
 * page, and when their source falls silent: a trade at the last one would win what has happened since.
 */
export function isFreshEnoughToTrade(at: number | null | undefined, src = ''): boolean {
  return !isOlderThan(at, src === 'tv' ? SHARE_LASTS_MS : COIN_LASTS_MS);
}

export function withClosePrice(candle: Candle, price: number): Candle {
  return { ...candle, c: price, h: Math.max(candle.h, price), l: Math.min(candle.l, price) };
}

export function isWithinCandle(moment: number, candle: Candle, tf: ChartTimeframe): boolean {
  return moment >= candle.t && moment < getCandleEnd(candle.t, tf);
}

/** The last candle at a price of this moment, or the next one, which opens at its close; null for any other moment. */
export function moved(last: Candle, price: number, moment: number, tf: ChartTimeframe): Candle | null {
  if (isWithinCandle(moment, last, tf)) return withClosePrice(last, price);
  const t = align(moment, tf);
  return t === align(getCandleEnd(last.t, tf), tf)
    ? withClosePrice({ t, o: last.c, h: last.c, l: last.c, c: last.c }, price)
    : null;
}

/**
 * Candles made of prices seen now and then miss extremes and have no volume: each gives way to the source's own.
 * The running one keeps its newer close.
 */
export function replaceWithSourceCandles(shown: readonly Candle[], told: readonly Candle[]): Candle[] {
  const byTime = new Map(told.map((candle) => [candle.t, candle]));
  return shown.map((candle, i) => {
    const right = byTime.get(candle.t);
    if (!right) return candle;
    return i < shown.length - 1 ? right : [candle.h, candle.l, candle.c].reduce(withClosePrice, right);
  });
}

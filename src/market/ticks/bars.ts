/** Builds candles from trades. */
import type { LiveTrade } from './trades';
import type { Candle } from '../types';

type Trade = Pick<LiveTrade, 't' | 'p' | 'q'>;

function startCandle(t: number, { p, q }: Trade): Candle {
  return { t, o: p, h: p, l: p, c: p, v: q };
}

function extendCandle(candle: Candle, { p, q }: Trade): Candle {
  return { t: candle.t, o: candle.o, h: Math.max(candle.h, p), l: Math.min(candle.l, p), c: p, v: (candle.v ?? 0) + q };
}

/**
 * Adds a trade to the current candle, or starts a new candle if the trade is later. Returns null if the trade is older
 * than the current candle.
 */
export function addTradeToCandle(last: Candle | null | undefined, trade: Trade, { ms }: { ms: number }): Candle | null {
  const t = Math.floor(trade.t / ms) * ms;
  if (!last || t > last.t) return startCandle(t, trade);
  return t === last.t ? extendCandle(last, trade) : null;
}

/**
 * Builds candles of `ms` milliseconds from trades, which must be in order of time. A trade that is older than the
 * current candle is left out.
 */
export function buildCandlesFromTrades(trades: readonly Trade[], ms: number): Candle[] {
  const candles: Candle[] = [];
  for (const trade of trades) {
    const last = candles.at(-1);
    const candle = addTradeToCandle(last, trade, { ms });
    if (!candle) continue;
    if (candle.t === last?.t) candles[candles.length - 1] = candle;
    else candles.push(candle);
  }
  return candles;
}

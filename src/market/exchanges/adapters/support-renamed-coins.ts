import { sortAndDedupeByTime } from '../../../foundation/lists';
import { DAY } from '../../../foundation/time/durations';
import { getValueAtPath } from '../../../foundation/type-guards';
import type { Candle } from '../../types';
import { type ExchangeId, getCoinOfPair, getExchangePairSymbol } from '../exchanges';
import { findRenamedCoin, getPairSymbolAt, RENAMED_COINS } from '../renamed-coins';
import { type ExchangeAdapter, RequestRefusedError } from './adapter';

/** The greatest time between the change of a ticker at an exchange and the moment in `RENAMED_COINS`. */
const MAX_DEVIATION = 2 * DAY;

/**
 * Joins the candles of both pairs. If the exchange changed from one to the other during a candle, both pairs have a
 * part of this candle.
 */
function joinCandles(older: readonly Candle[], newer: readonly Candle[]): Candle[] {
  const joined = new Map(older.map((candle) => [candle.t, candle]));
  for (const candle of newer) {
    const { o, h, l, v } = joined.get(candle.t) ?? { ...candle, v: 0 };
    const volume = v === null || candle.v === null ? null : v + candle.v;
    joined.set(candle.t, { ...candle, o, h: Math.max(h, candle.h), l: Math.min(l, candle.l), v: volume });
  }
  return sortAndDedupeByTime([...joined.values()]);
}

/** Whether the exchange has refused a request, probably because it doesn't have the pair. */
function isRefused(error: unknown): boolean {
  return error instanceof RequestRefusedError || getValueAtPath(error, 'status') === 400;
}

/** Extends an exchange's adapter, so that a renamed coin has its price and all its candles under both tickers. */
export function supportRenamedCoins(exchange: ExchangeId, adapter: ExchangeAdapter): ExchangeAdapter {
  const { price } = adapter;
  return {
    ...adapter,
    ticker: (symbol) => adapter.ticker(getPairSymbolAt(exchange, symbol)),
    ...(price && { price: (symbol) => price(getPairSymbolAt(exchange, symbol)) }),

    async klines(symbol, tf, from, to) {
      const coin = findRenamedCoin(getCoinOfPair(exchange, symbol).toUpperCase());
      if (!coin) return adapter.klines(symbol, tf, from, to);
      const { at, namesakeAt = [] } = coin;
      const fetchCandles = async (pairAt: number, start: number, end: number) => {
        if (start >= end) return [];
        const candles = await adapter.klines(getPairSymbolAt(exchange, symbol, pairAt), tf, start, end);
        return candles.filter(({ t }) => t >= start && t < end);
      };
      // The exact time of the change isn't known. So the pairs overlap, unless the new one may still be another coin.
      const pause = namesakeAt.includes(exchange) ? MAX_DEVIATION : -MAX_DEVIATION;
      const older = await fetchCandles(at - 1, from, Math.min(to, at - pause)).catch((error: unknown) => {
        // Some exchanges have deleted the old pair, so they have no candles from before the change.
        if (isRefused(error)) return [];
        throw error;
      });
      const newer = await fetchCandles(at, Math.max(from, at + pause), to).catch((error: unknown) => {
        // Until the change, an exchange doesn't have the new pair.
        if (older.length === 0 || !isRefused(error)) throw error;
        return [];
      });
      return joinCandles(older, newer);
    },

    async symbols() {
      const pairs = new Map((await adapter.symbols()).map((pair) => [pair.sym, pair]));
      // Only pairs against USDT are added, because each of these coins had one. The trades of a linked account can't be
      // requested for a pair that never existed.
      for (const { before, after } of RENAMED_COINS) {
        const traded = pairs.get(getPairSymbolAt(exchange, getExchangePairSymbol(exchange, after)));
        if (!traded) continue;
        for (const coin of [before, after]) {
          const sym = getExchangePairSymbol(exchange, coin);
          pairs.set(sym, { ...traded, sym });
        }
      }
      return [...pairs.values()];
    },
  };
}

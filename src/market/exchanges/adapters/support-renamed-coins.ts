import { type ExchangeId, getCoinOfPair, getExchangePairSymbol } from '../exchanges';
import { findRenamedCoin, getPairSymbolAt, RENAMED_COINS } from '../renamed-coins';
import { getValueAtPath } from '../../../foundation/type-guards';
import { type ExchangeAdapter, RequestRefusedError } from './adapter';

/**
 * Whether the exchange has refused a request for candles of an old pair. Some exchanges have deleted these pairs, so
 * they have no candles from before the change.
 */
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
      const changedAt = findRenamedCoin(getCoinOfPair(exchange, symbol).toUpperCase())?.at;
      if (changedAt === undefined) return adapter.klines(symbol, tf, from, to);
      const fetchCandles = async (start: number, end: number) => {
        if (start >= end) return [];
        const candles = await adapter.klines(getPairSymbolAt(exchange, symbol, start), tf, start, end);
        // Some exchanges also return earlier candles. Those of the new pair may belong to another coin.
        return candles.filter(({ t }) => t >= start && t < end);
      };
      const [older, newer] = await Promise.all([
        fetchCandles(from, Math.min(to, changedAt)).catch((error: unknown) => {
          if (isRefused(error)) return [];
          throw error;
        }),
        fetchCandles(Math.max(from, changedAt), to),
      ]);
      return [...older, ...newer];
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

import { type ExchangeId, getCoinOfPair, getExchangePairSymbol } from '../exchanges';
import { findRenamedCoin, getPairSymbolAt, RENAMED_COINS } from '../renamed-coins';
import type { ExchangeAdapter } from './adapter';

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
      // Some exchanges also return candles from before the range. Those may belong to another coin with the new ticker.
      const fetchCandles = async (start: number, end: number) =>
        (await adapter.klines(getPairSymbolAt(exchange, symbol, start), tf, start, end)).filter(
          ({ t }) => t >= start && t < end,
        );
      if (to <= changedAt || from >= changedAt) return fetchCandles(from, to);
      const newer = await fetchCandles(changedAt, to);
      const older = await fetchCandles(from, changedAt).catch((error: unknown) => {
        // Some exchanges have deleted the old pair, so the newer candles are all that they have.
        if (newer.length === 0) throw error;
        return [];
      });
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

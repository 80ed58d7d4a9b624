import { DAY } from '../../../foundation/time/durations';
import { getValueAtPath } from '../../../foundation/type-guards';
import { type ExchangeId, getCoinOfPair, getExchangePairSymbol } from '../exchanges';
import { findRenamedCoin, getPairSymbolAt, RENAMED_COINS } from '../renamed-coins';
import { type ExchangeAdapter, RequestRefusedError } from './adapter';

/** The greatest time between the change of a ticker at an exchange and the moment in `RENAMED_COINS`. */
const MAX_DEVIATION = 2 * DAY;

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
      const changedAt = findRenamedCoin(getCoinOfPair(exchange, symbol).toUpperCase())?.at;
      if (changedAt === undefined) return adapter.klines(symbol, tf, from, to);
      const fetchCandles = async (pairAt: number, start: number, end: number) => {
        if (start >= end) return [];
        const candles = await adapter.klines(getPairSymbolAt(exchange, symbol, pairAt), tf, start, end);
        return candles.filter(({ t }) => t >= start && t < end);
      };
      const older = await fetchCandles(changedAt - 1, from, Math.min(to, changedAt + MAX_DEVIATION)).catch(
        (error: unknown) => {
          // Some exchanges have deleted the old pair, so they have no candles from before the change.
          if (isRefused(error)) return [];
          throw error;
        },
      );
      const newer = await fetchCandles(changedAt, Math.max(from, changedAt - MAX_DEVIATION), to).catch(
        (error: unknown) => {
          // Until the change, an exchange doesn't have the new pair.
          if (older.length > 0 && isRefused(error)) return [];
          throw error;
        },
      );
      // While the old pair was traded, the new ticker may have belonged to another coin.
      const lastOld = older.at(-1)?.t ?? changedAt - 1;
      return [...older, ...newer.filter(({ t }) => t > lastOld)];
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

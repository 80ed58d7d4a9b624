import { HOSTS } from '../../../foundation/network/hosts';
import { at } from '../../../foundation/untrusted';
import type { Candle } from '../../types';
import {
  type Adapter,
  type Ask,
  candles,
  interval,
  list,
  type ListedPair,
  num,
  plain,
  requests,
  text,
  type Ticker,
  ticker,
} from './adapter';

const NAME = 'MEXC';
const iv = { '1m': '1m', '5m': '5m', '15m': '15m', '30m': '30m', '1h': '60m', '4h': '4h', '1D': '1d', '1W': '1W' };
/** A page holds about this many candles, whatever limit is asked. */
export const PAGE = 500;

export interface MexcTicker extends Ticker {
  sym: string;
  /** A fraction. */
  ch24: number | null;
  high: number | null;
  low: number | null;
  /** In the quote currency. */
  vol: number | null;
}

/** The default exchange's own requests; intervals in its own codes. */
export function mexcSpot(ask: Ask) {
  const get = requests(ask, HOSTS.mexc);
  return {
    async price(symbol: string): Promise<number> {
      const answer = await get.price('/api/v3/ticker/price', { symbol });
      return ticker(NAME, symbol, at(answer, 'price'), null).p;
    },

    async ticker24(symbol: string): Promise<MexcTicker> {
      const row = await get.ticker('/api/v3/ticker/24hr', { symbol });
      return {
        sym: symbol,
        ...ticker(NAME, symbol, at(row, 'lastPrice'), num(at(row, 'openPrice'))),
        ch24: num(at(row, 'priceChangePercent')),
        high: num(at(row, 'highPrice')),
        low: num(at(row, 'lowPrice')),
        vol: num(at(row, 'quoteVolume')),
      };
    },

    async pairs(): Promise<ListedPair[]> {
      const rows = list(NAME, (await get.list('/api/v3/ticker/price')) ?? []);
      return rows.map((row) => ({ sym: text(at(row, 'symbol')), p: num(at(row, 'price')) }));
    },

    async klines(symbol: string, code: string, start?: number, end?: number, limit = 1000): Promise<Candle[]> {
      const query = {
        symbol,
        interval: code,
        limit,
        ...(start == null ? {} : { startTime: Math.floor(start) }),
        ...(end == null ? {} : { endTime: Math.floor(end) }),
      };
      return candles(list(NAME, (await get.candles('/api/v3/klines', query)) ?? []).map(plain));
    },
  };
}

export function mexc(ask: Ask): Adapter {
  const spot = mexcSpot(ask);
  return {
    iv,
    max: PAGE,
    async ticker(symbol) {
      const { p, open } = await spot.ticker24(symbol);
      return { p, open };
    },
    klines: async (symbol, tf, from, to) => spot.klines(symbol, interval(NAME, iv, tf), from, to),
    symbols: () => spot.pairs(),
  };
}

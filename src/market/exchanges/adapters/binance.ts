import { DATA_SOURCE_HOSTS } from '../../../foundation/network/hosts';
import { isOlderThan } from '../../../foundation/time/age';
import { DAY } from '../../../foundation/time/durations';
import { getValueAtPath } from '../../../foundation/type-guards';
import {
  type ExchangeAdapter,
  type FetchJson,
  parseCandles,
  getIntervalCode,
  requireList,
  parseNumber,
  readOhlcvRow,
  createExchangeFetchers,
  parseText,
  createTicker,
} from './adapter';

const NAME = 'Binance';
const iv = {
  '1s': '1s',
  '1m': '1m',
  '5m': '5m',
  '15m': '15m',
  '30m': '30m',
  '1h': '1h',
  '4h': '4h',
  '1D': '1d',
  '1W': '1w',
};

/** Limits a response to pairs that are traded. Otherwise Binance also returns closed pairs with their last price. */
const TRADED = { symbolStatus: 'TRADING' };
const PRICES = '/api/v3/ticker/price';

export function createBinanceAdapter(fetchJson: FetchJson): ExchangeAdapter {
  const get = createExchangeFetchers(fetchJson, DATA_SOURCE_HOSTS.binance);
  const fetchPrices = async (query?: typeof TRADED) =>
    requireList(NAME, await get.list(PRICES, query)).map((row) => ({
      sym: parseText(getValueAtPath(row, 'symbol')),
      p: parseNumber(getValueAtPath(row, 'price')),
    }));

  let everySymbol: { at: number; pairs: readonly string[] } | undefined;
  /** Returns the symbols of all pairs, also of closed ones, because their past prices may be available nowhere else. */
  async function everyName(): Promise<readonly string[]> {
    if (!everySymbol || isOlderThan(everySymbol.at, DAY)) {
      const pairs = await fetchPrices().catch(() => null);
      if (pairs) everySymbol = { at: Date.now(), pairs: pairs.map(({ sym }) => sym) };
    }
    return everySymbol?.pairs ?? [];
  }

  return {
    iv,
    max: 1000,

    async ticker(symbol) {
      const row = await get.ticker('/api/v3/ticker/24hr', { symbol, ...TRADED });
      return createTicker(
        NAME,
        symbol,
        getValueAtPath(row, 'lastPrice'),
        parseNumber(getValueAtPath(row, 'openPrice')),
      );
    },

    async klines(symbol, tf, from, to) {
      const query = {
        symbol,
        interval: getIntervalCode(NAME, iv, tf),
        startTime: Math.floor(from),
        endTime: Math.floor(to),
        limit: 1000,
      };
      return parseCandles(requireList(NAME, await get.candles('/api/v3/klines', query)).map(readOhlcvRow));
    },

    async symbols() {
      const traded = await fetchPrices(TRADED);
      const known = new Set(traded.map(({ sym }) => sym));
      const closed = (await everyName()).filter((sym) => !known.has(sym));
      return [...traded, ...closed.map((sym) => ({ sym, p: null }))];
    },
  };
}

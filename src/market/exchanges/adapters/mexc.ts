import { DATA_SOURCE_HOSTS } from '../../../foundation/network/hosts';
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

const NAME = 'MEXC';
const iv = { '1m': '1m', '5m': '5m', '15m': '15m', '30m': '30m', '1h': '60m', '4h': '4h', '1D': '1d', '1W': '1W' };

export function createMexcAdapter(fetchJson: FetchJson) {
  const get = createExchangeFetchers(fetchJson, DATA_SOURCE_HOSTS.mexc);
  return {
    iv,
    // A page holds about this many candles, whatever the request's limit.
    max: 500,
    maxParallelRequests: 3,

    async price(symbol) {
      const answer = await get.price('/api/v3/ticker/price', { symbol });
      return createTicker(NAME, symbol, getValueAtPath(answer, 'price'), null).p;
    },

    async ticker(symbol) {
      const row = await get.ticker('/api/v3/ticker/24hr', { symbol });
      return {
        ...createTicker(
          NAME,
          symbol,
          getValueAtPath(row, 'lastPrice'),
          parseNumber(getValueAtPath(row, 'openPrice')),
          getValueAtPath(row, 'volume'),
        ),
        // Despite its name, this field is a fraction.
        ch24: parseNumber(getValueAtPath(row, 'priceChangePercent')),
      };
    },

    async klines(symbol, tf, from, to) {
      const query = {
        symbol,
        interval: getIntervalCode(NAME, iv, tf),
        limit: 1000,
        startTime: Math.floor(from),
        endTime: Math.floor(to),
      };
      return parseCandles(requireList(NAME, (await get.candles('/api/v3/klines', query)) ?? []).map(readOhlcvRow));
    },

    async symbols() {
      const rows = requireList(NAME, (await get.list('/api/v3/ticker/price')) ?? []);
      return rows.map((row) => ({
        sym: parseText(getValueAtPath(row, 'symbol')),
        p: parseNumber(getValueAtPath(row, 'price')),
      }));
    },
  } satisfies ExchangeAdapter;
}

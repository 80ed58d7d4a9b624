import { DATA_SOURCE_HOSTS } from '../../../foundation/network/hosts';
import { getValueAtPath } from '../../../foundation/type-guards';
import {
  type ExchangeAdapter,
  type FetchJson,
  parseCandles,
  createResponseRowsReader,
  getIntervalCode,
  parsePriceIfTraded,
  parseNumber,
  readOhlcvRow,
  createExchangeFetchers,
  parseText,
  createTicker,
} from './adapter';

const NAME = 'OKX';
const iv = { '1m': '1m', '5m': '5m', '15m': '15m', '30m': '30m', '1h': '1H', '4h': '4H', '1D': '1Dutc', '1W': '1Wutc' };
const readRows = createResponseRowsReader(NAME, 'code', '0', 'msg');

export function createOkxAdapter(fetchJson: FetchJson): ExchangeAdapter {
  const get = createExchangeFetchers(fetchJson, DATA_SOURCE_HOSTS.okx);
  return {
    iv,
    max: 100,

    async ticker(symbol) {
      const row = getValueAtPath(await get.ticker('/api/v5/market/ticker', { instId: symbol }), 'data', 0);
      return createTicker(
        NAME,
        symbol,
        getValueAtPath(row, 'last'),
        parseNumber(getValueAtPath(row, 'open24h')),
        getValueAtPath(row, 'vol24h'),
      );
    },

    // OKX returns the candles older than "after" and newer than "before".
    async klines(symbol, tf, from, to) {
      const query = {
        instId: symbol,
        bar: getIntervalCode(NAME, iv, tf),
        after: Math.floor(to),
        before: Math.floor(from) - 1,
        limit: 100,
      };
      return parseCandles(
        readRows(await get.candles('/api/v5/market/history-candles', query), 'data').map(readOhlcvRow),
      );
    },

    async symbols() {
      return readRows(await get.list('/api/v5/market/tickers', { instType: 'SPOT' }), 'data').map((row) => ({
        sym: parseText(getValueAtPath(row, 'instId')),
        p: parsePriceIfTraded(getValueAtPath(row, 'last'), getValueAtPath(row, 'vol24h')),
        open: parseNumber(getValueAtPath(row, 'open24h')),
        at: parseNumber(getValueAtPath(row, 'ts')),
      }));
    },
  };
}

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

const NAME = 'Bybit';
const iv = { '1m': '1', '5m': '5', '15m': '15', '30m': '30', '1h': '60', '4h': '240', '1D': 'D', '1W': 'W' };
const readRows = createResponseRowsReader(NAME, 'retCode', '0', 'retMsg');

export function createBybitAdapter(fetchJson: FetchJson): ExchangeAdapter {
  const get = createExchangeFetchers(fetchJson, DATA_SOURCE_HOSTS.bybit);
  return {
    iv,
    max: 1000,

    async ticker(symbol) {
      const row = getValueAtPath(
        await get.ticker('/v5/market/tickers', { category: 'spot', symbol }),
        'result',
        'list',
        0,
      );
      return createTicker(
        NAME,
        symbol,
        getValueAtPath(row, 'lastPrice'),
        parseNumber(getValueAtPath(row, 'prevPrice24h')),
        getValueAtPath(row, 'volume24h'),
      );
    },

    // The range's end is exclusive here but inclusive at Bybit. With one candle too many, the page would lose its
    // oldest one.
    async klines(symbol, tf, from, to) {
      const query = {
        category: 'spot',
        symbol,
        interval: getIntervalCode(NAME, iv, tf),
        start: Math.floor(from),
        end: Math.ceil(to) - 1,
        limit: 1000,
      };
      return parseCandles(readRows(await get.candles('/v5/market/kline', query), 'result', 'list').map(readOhlcvRow));
    },

    async symbols() {
      const answer = await get.list('/v5/market/tickers', { category: 'spot' });
      return readRows(answer, 'result', 'list').map((row) => ({
        sym: parseText(getValueAtPath(row, 'symbol')),
        p: parsePriceIfTraded(getValueAtPath(row, 'lastPrice'), getValueAtPath(row, 'volume24h')),
        open: parseNumber(getValueAtPath(row, 'prevPrice24h')),
        at: parseNumber(getValueAtPath(answer, 'time')),
      }));
    },
  };
}

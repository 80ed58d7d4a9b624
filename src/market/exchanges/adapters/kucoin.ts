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
  createExchangeFetchers,
  parseSecondsAsMs,
  parseText,
  createTicker,
} from './adapter';

const NAME = 'KuCoin';
const iv = {
  '1m': '1min',
  '5m': '5min',
  '15m': '15min',
  '30m': '30min',
  '1h': '1hour',
  '4h': '4hour',
  '1D': '1day',
  '1W': '1week',
};
const readRows = createResponseRowsReader(NAME, 'code', '200000', 'msg');

/** Calculates the price of 24 hours ago, because KuCoin reports only the last price and the change. */
function calculateOpen(row: unknown): number | null {
  const last = parseNumber(getValueAtPath(row, 'last'));
  const change = parseNumber(getValueAtPath(row, 'changePrice'));
  return last === null || change === null ? null : last - change;
}

export function createKucoinAdapter(fetchJson: FetchJson): ExchangeAdapter {
  const get = createExchangeFetchers(fetchJson, DATA_SOURCE_HOSTS.kucoin);
  return {
    iv,
    max: 1500,

    async ticker(symbol) {
      const row = getValueAtPath(await get.ticker('/api/v1/market/stats', { symbol }), 'data');
      return createTicker(NAME, symbol, getValueAtPath(row, 'last'), calculateOpen(row), getValueAtPath(row, 'vol'));
    },

    async klines(symbol, tf, from, to) {
      const query = {
        type: getIntervalCode(NAME, iv, tf),
        symbol,
        startAt: Math.floor(from / 1000),
        endAt: Math.ceil(to / 1000),
      };
      const answer = readRows(await get.candles('/api/v1/market/candles', query), 'data');
      // KuCoin's rows have the close before the high and the low.
      return parseCandles(
        answer.map((row) => [
          parseSecondsAsMs(getValueAtPath(row, 0)),
          getValueAtPath(row, 1),
          getValueAtPath(row, 3),
          getValueAtPath(row, 4),
          getValueAtPath(row, 2),
          getValueAtPath(row, 5),
        ]),
      );
    },

    async symbols() {
      const answer = await get.list('/api/v1/market/allTickers');
      return readRows(answer, 'data', 'ticker').map((row) => ({
        sym: parseText(getValueAtPath(row, 'symbol')),
        p: parsePriceIfTraded(getValueAtPath(row, 'last'), getValueAtPath(row, 'vol')),
        open: calculateOpen(row),
        at: parseNumber(getValueAtPath(answer, 'data', 'time')),
      }));
    },
  };
}

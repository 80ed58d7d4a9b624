import { DATA_SOURCE_HOSTS } from '../../../foundation/network/hosts';
import { getValueAtPath } from '../../../foundation/type-guards';
import { getFixedTimeframeLengthMs } from '../../bars/intervals';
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

const NAME = 'HTX';
const iv = {
  '1m': '1min',
  '5m': '5min',
  '15m': '15min',
  '30m': '30min',
  '1h': '60min',
  '4h': '4hour',
  '1D': '1day',
  '1W': '1week',
};
const max = 2000;
const readRows = createResponseRowsReader(NAME, 'status', 'ok', 'err-msg');

export function createHtxAdapter(fetchJson: FetchJson): ExchangeAdapter {
  const get = createExchangeFetchers(fetchJson, DATA_SOURCE_HOSTS.htx);
  return {
    iv,
    max,
    latestOnly: true,

    async ticker(symbol) {
      const tick = getValueAtPath(await get.ticker('/market/detail/merged', { symbol }), 'tick');
      return createTicker(
        NAME,
        symbol,
        getValueAtPath(tick, 'close'),
        parseNumber(getValueAtPath(tick, 'open')),
        getValueAtPath(tick, 'amount'),
      );
    },

    async klines(symbol, tf, from, to) {
      const period = getIntervalCode(NAME, iv, tf);
      const age = Math.ceil((Date.now() - from) / (getFixedTimeframeLengthMs(tf) ?? 1));
      const size = Math.max(1, Math.min(max, age + 2));
      const answer = readRows(await get.candles('/market/history/kline', { symbol, period, size }), 'data');
      return parseCandles(
        answer.map((row) => [
          parseSecondsAsMs(getValueAtPath(row, 'id')),
          getValueAtPath(row, 'open'),
          getValueAtPath(row, 'high'),
          getValueAtPath(row, 'low'),
          getValueAtPath(row, 'close'),
          getValueAtPath(row, 'amount'),
        ]),
      ).filter(({ t }) => t >= from && t < to);
    },

    async symbols() {
      const answer = await get.list('/market/tickers');
      return readRows(answer, 'data').map((row) => ({
        sym: parseText(getValueAtPath(row, 'symbol')),
        p: parsePriceIfTraded(getValueAtPath(row, 'close'), getValueAtPath(row, 'amount')),
        open: parseNumber(getValueAtPath(row, 'open')),
        at: parseNumber(getValueAtPath(answer, 'ts')),
      }));
    },
  };
}

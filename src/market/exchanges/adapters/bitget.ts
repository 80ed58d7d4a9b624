import { HOSTS } from '../../../foundation/network/hosts';
import { type Adapter, type Ask, at, candles, envelope, interval, num, plain, requests, text, ticker } from './adapter';

const NAME = 'Bitget';
const iv = {
  '1m': '1min',
  '5m': '5min',
  '15m': '15min',
  '30m': '30min',
  '1h': '1h',
  '4h': '4h',
  '1D': '1day',
  '1W': '1week',
};
const rows = envelope(NAME, 'code', '00000', 'msg');

export function bitget(ask: Ask): Adapter {
  const get = requests(ask, HOSTS.bitget);
  return {
    iv,
    max: 1000,

    async ticker(symbol) {
      const row = at(await get.ticker('/api/v2/spot/market/tickers', { symbol }), 'data', 0);
      return ticker(NAME, symbol, at(row, 'lastPr'), num(at(row, 'open')));
    },

    // A page holds the newest candles up to and including the end: one more would push out the oldest.
    async klines(symbol, tf, from, to) {
      const query = {
        symbol,
        granularity: interval(NAME, iv, tf),
        startTime: Math.floor(from),
        endTime: Math.ceil(to) - 1,
        limit: 1000,
      };
      return candles(rows(await get.candles('/api/v2/spot/market/candles', query), 'data').map(plain));
    },

    async symbols() {
      const answer = await get.list('/api/v2/spot/market/tickers');
      return rows(answer, 'data').map((row) => ({
        sym: text(at(row, 'symbol')),
        p: num(at(row, 'lastPr')),
        open: num(at(row, 'open')),
        at: num(at(row, 'ts')) ?? num(at(answer, 'requestTime')),
      }));
    },
  };
}

import { HOSTS } from '../../../foundation/network/hosts';
import { at } from '../../../foundation/untrusted';
import { type Adapter, type Ask, candles, interval, list, num, plain, requests, text, ticker } from './adapter';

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

/** Its lists go on naming every pair that was ever closed, with its last price; an answer about one pair does so too. */
const TRADED = { symbolStatus: 'TRADING' };

export function binance(ask: Ask): Adapter {
  const get = requests(ask, HOSTS.binance);
  return {
    iv,
    max: 1000,

    async ticker(symbol) {
      const row = await get.ticker('/api/v3/ticker/24hr', { symbol, ...TRADED });
      return ticker(NAME, symbol, at(row, 'lastPrice'), num(at(row, 'openPrice')));
    },

    async klines(symbol, tf, from, to) {
      const query = {
        symbol,
        interval: interval(NAME, iv, tf),
        startTime: Math.floor(from),
        endTime: Math.floor(to),
        limit: 1000,
      };
      return candles(list(NAME, await get.candles('/api/v3/klines', query)).map(plain));
    },

    async symbols() {
      const rows = list(NAME, await get.list('/api/v3/ticker/price', TRADED));
      return rows.map((row) => ({ sym: text(at(row, 'symbol')), p: num(at(row, 'price')) }));
    },
  };
}

import { HOSTS } from '../../../foundation/network/hosts';
import { at } from '../../../foundation/untrusted';
import {
  type Adapter,
  type Ask,
  candles,
  envelope,
  interval,
  lastPrice,
  num,
  requests,
  seconds,
  text,
  ticker,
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
const rows = envelope(NAME, 'code', '200000', 'msg');

/** The exchange tells how far the price moved, not where it stood. */
function openOf(row: unknown): number | null {
  const last = num(at(row, 'last'));
  const change = num(at(row, 'changePrice'));
  return last === null || change === null ? null : last - change;
}

export function kucoin(ask: Ask): Adapter {
  const get = requests(ask, HOSTS.kucoin);
  return {
    iv,
    max: 1500,

    async ticker(symbol) {
      const row = at(await get.ticker('/api/v1/market/stats', { symbol }), 'data');
      return ticker(NAME, symbol, at(row, 'last'), openOf(row), at(row, 'vol'));
    },

    async klines(symbol, tf, from, to) {
      const query = {
        type: interval(NAME, iv, tf),
        symbol,
        startAt: Math.floor(from / 1000),
        endAt: Math.ceil(to / 1000),
      };
      const answer = rows(await get.candles('/api/v1/market/candles', query), 'data');
      // The close stands before the high and the low.
      return candles(
        answer.map((row) => [seconds(at(row, 0)), at(row, 1), at(row, 3), at(row, 4), at(row, 2), at(row, 5)]),
      );
    },

    async symbols() {
      const answer = await get.list('/api/v1/market/allTickers');
      return rows(answer, 'data', 'ticker').map((row) => ({
        sym: text(at(row, 'symbol')),
        p: lastPrice(at(row, 'last'), at(row, 'vol')),
        open: openOf(row),
        at: num(at(answer, 'data', 'time')),
      }));
    },
  };
}

import { HOSTS } from '../../../foundation/network/hosts';
import { at } from '../../../foundation/untrusted';
import { intervalMs } from '../../bars/intervals';
import {
  type Adapter,
  type Ask,
  candles,
  interval,
  lastPrice,
  list,
  num,
  requests,
  seconds,
  text,
  ticker,
} from './adapter';

const NAME = 'Gate';
const iv = { '1m': '1m', '5m': '5m', '15m': '15m', '30m': '30m', '1h': '1h', '4h': '4h', '1D': '1d', '1W': '7d' };
/** A request that reaches further back is refused as a whole. */
const back = 9990;

function openOf(row: unknown): number | null {
  const last = num(at(row, 'last'));
  const change = num(at(row, 'change_percentage'));
  return last === null || change === null || change <= -100 ? null : last / (1 + change / 100);
}

export function gate(ask: Ask): Adapter {
  const get = requests(ask, HOSTS.gate);
  return {
    iv,
    max: 1000,
    back,

    async ticker(symbol) {
      const row = at(await get.ticker('/api/v4/spot/tickers', { currency_pair: symbol }), 0);
      return ticker(NAME, symbol, at(row, 'last'), openOf(row), at(row, 'base_volume'));
    },

    async klines(symbol, tf, from, to) {
      const code = interval(NAME, iv, tf);
      const oldest = Date.now() - back * (intervalMs(tf) ?? 0);
      if (to <= oldest) return [];
      const query = {
        currency_pair: symbol,
        interval: code,
        from: Math.floor(Math.max(from, oldest) / 1000),
        to: Math.floor((to - 1) / 1000),
      };
      const answer = list(NAME, await get.candles('/api/v4/spot/candlesticks', query));
      return candles(
        answer.map((row) => [seconds(at(row, 0)), at(row, 5), at(row, 3), at(row, 4), at(row, 2), at(row, 6)]),
      );
    },

    async symbols() {
      return list(NAME, await get.list('/api/v4/spot/tickers')).map((row) => ({
        sym: text(at(row, 'currency_pair')),
        p: lastPrice(at(row, 'last'), at(row, 'base_volume')),
        open: openOf(row),
      }));
    },
  };
}

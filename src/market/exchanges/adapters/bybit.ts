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
  plain,
  requests,
  text,
  ticker,
} from './adapter';

const NAME = 'Bybit';
const iv = { '1m': '1', '5m': '5', '15m': '15', '30m': '30', '1h': '60', '4h': '240', '1D': 'D', '1W': 'W' };
const rows = envelope(NAME, 'retCode', '0', 'retMsg');

export function bybit(ask: Ask): Adapter {
  const get = requests(ask, HOSTS.bybit);
  return {
    iv,
    max: 1000,

    async ticker(symbol) {
      const row = at(await get.ticker('/v5/market/tickers', { category: 'spot', symbol }), 'result', 'list', 0);
      return ticker(NAME, symbol, at(row, 'lastPrice'), num(at(row, 'prevPrice24h')), at(row, 'volume24h'));
    },

    // A page holds the newest candles up to and including the end: one more would push out the oldest.
    async klines(symbol, tf, from, to) {
      const query = {
        category: 'spot',
        symbol,
        interval: interval(NAME, iv, tf),
        start: Math.floor(from),
        end: Math.ceil(to) - 1,
        limit: 1000,
      };
      return candles(rows(await get.candles('/v5/market/kline', query), 'result', 'list').map(plain));
    },

    async symbols() {
      const answer = await get.list('/v5/market/tickers', { category: 'spot' });
      return rows(answer, 'result', 'list').map((row) => ({
        sym: text(at(row, 'symbol')),
        p: lastPrice(at(row, 'lastPrice'), at(row, 'volume24h')),
        open: num(at(row, 'prevPrice24h')),
        at: num(at(answer, 'time')),
      }));
    },
  };
}

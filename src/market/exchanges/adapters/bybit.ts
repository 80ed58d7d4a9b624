import { HOSTS } from '../../../foundation/network/hosts';
import { valueAtPath } from '../../../foundation/type-guards';
import {
  type ExchangeAdapter,
  type FetchJson,
  candles,
  createListReader,
  interval,
  lastPrice,
  num,
  plain,
  createExchangeRequests,
  text,
  ticker,
} from './adapter';

const NAME = 'Bybit';
const iv = { '1m': '1', '5m': '5', '15m': '15', '30m': '30', '1h': '60', '4h': '240', '1D': 'D', '1W': 'W' };
const rows = createListReader(NAME, 'retCode', '0', 'retMsg');

export function bybit(fetchJson: FetchJson): ExchangeAdapter {
  const get = createExchangeRequests(fetchJson, HOSTS.bybit);
  return {
    iv,
    max: 1000,

    async ticker(symbol) {
      const row = valueAtPath(
        await get.ticker('/v5/market/tickers', { category: 'spot', symbol }),
        'result',
        'list',
        0,
      );
      return ticker(
        NAME,
        symbol,
        valueAtPath(row, 'lastPrice'),
        num(valueAtPath(row, 'prevPrice24h')),
        valueAtPath(row, 'volume24h'),
      );
    },

    // The range's end is exclusive here but inclusive at Bybit. With one candle too many, the page would lose its
    // oldest one.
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
        sym: text(valueAtPath(row, 'symbol')),
        p: lastPrice(valueAtPath(row, 'lastPrice'), valueAtPath(row, 'volume24h')),
        open: num(valueAtPath(row, 'prevPrice24h')),
        at: num(valueAtPath(answer, 'time')),
      }));
    },
  };
}

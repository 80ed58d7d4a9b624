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

const NAME = 'OKX';
const iv = { '1m': '1m', '5m': '5m', '15m': '15m', '30m': '30m', '1h': '1H', '4h': '4H', '1D': '1Dutc', '1W': '1Wutc' };
const rows = createListReader(NAME, 'code', '0', 'msg');

export function okx(fetchJson: FetchJson): ExchangeAdapter {
  const get = createExchangeRequests(fetchJson, HOSTS.okx);
  return {
    iv,
    max: 100,

    async ticker(symbol) {
      const row = valueAtPath(await get.ticker('/api/v5/market/ticker', { instId: symbol }), 'data', 0);
      return ticker(
        NAME,
        symbol,
        valueAtPath(row, 'last'),
        num(valueAtPath(row, 'open24h')),
        valueAtPath(row, 'vol24h'),
      );
    },

    // OKX returns the candles older than "after" and newer than "before".
    async klines(symbol, tf, from, to) {
      const query = {
        instId: symbol,
        bar: interval(NAME, iv, tf),
        after: Math.floor(to),
        before: Math.floor(from) - 1,
        limit: 100,
      };
      return candles(rows(await get.candles('/api/v5/market/history-candles', query), 'data').map(plain));
    },

    async symbols() {
      return rows(await get.list('/api/v5/market/tickers', { instType: 'SPOT' }), 'data').map((row) => ({
        sym: text(valueAtPath(row, 'instId')),
        p: lastPrice(valueAtPath(row, 'last'), valueAtPath(row, 'vol24h')),
        open: num(valueAtPath(row, 'open24h')),
        at: num(valueAtPath(row, 'ts')),
      }));
    },
  };
}

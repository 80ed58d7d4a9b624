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

const NAME = 'BingX';
const iv = { '1m': '1m', '5m': '5m', '15m': '15m', '30m': '30m', '1h': '1h', '4h': '4h', '1D': '1d', '1W': '1w' };
const rows = createListReader(NAME, 'code', '0', 'msg');

function now() {
  return { timestamp: Date.now() };
}

function candleRow(row: unknown): ReturnType<typeof plain> {
  if (Array.isArray(row)) return plain(row);
  return [
    valueAtPath(row, 'time') ?? valueAtPath(row, 'openTime'),
    valueAtPath(row, 'open'),
    valueAtPath(row, 'high'),
    valueAtPath(row, 'low'),
    valueAtPath(row, 'close'),
    valueAtPath(row, 'volume'),
  ];
}

export function bingx(fetchJson: FetchJson): ExchangeAdapter {
  const get = createExchangeRequests(fetchJson, HOSTS.bingx);

  async function candlesOf(path: string, query: Record<string, string | number>) {
    const data = valueAtPath(await get.candles(path, { ...query, ...now() }), 'data');
    if (!Array.isArray(data)) throw new Error('BingX klines');
    return candles(data.map(candleRow));
  }

  return {
    iv,
    max: 1000,

    async ticker(symbol) {
      const data = valueAtPath(await get.ticker('/openApi/spot/v1/ticker/24hr', { symbol, ...now() }), 'data');
      const row = Array.isArray(data) ? data[0] : data;
      return ticker(
        NAME,
        symbol,
        valueAtPath(row, 'lastPrice'),
        num(valueAtPath(row, 'openPrice')),
        valueAtPath(row, 'volume'),
      );
    },

    // The range's end is exclusive here but inclusive at BingX. With one candle too many, the page would lose its
    // oldest one.
    async klines(symbol, tf, from, to) {
      const query = {
        symbol,
        interval: interval(NAME, iv, tf),
        startTime: Math.floor(from),
        endTime: Math.ceil(to) - 1,
        limit: 1000,
        // Without this, daily candles begin at 16:00 UTC.
        timeZone: 0,
      };
      return candlesOf('/openApi/spot/v2/market/kline', query).catch(() =>
        candlesOf('/openApi/spot/v1/market/kline', query),
      );
    },

    async symbols() {
      const answer = await get.list('/openApi/spot/v1/ticker/24hr', now());
      return rows(answer, 'data').map((row) => ({
        sym: text(valueAtPath(row, 'symbol')),
        p: lastPrice(valueAtPath(row, 'lastPrice'), valueAtPath(row, 'volume')),
        open: num(valueAtPath(row, 'openPrice')),
        at: num(valueAtPath(row, 'closeTime')) ?? num(valueAtPath(answer, 'timestamp')),
      }));
    },
  };
}

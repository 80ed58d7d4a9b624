import { HOSTS } from '../../../foundation/network/hosts';
import { valueAtPath } from '../../../foundation/type-guards';
import {
  type ExchangeAdapter,
  type FetchJson,
  parseCandles,
  createResponseListReader,
  getIntervalCode,
  parsePriceIfTraded,
  parseNumber,
  readCandleFields,
  createExchangeFetchers,
  parseText,
  createTicker,
} from './adapter';

const NAME = 'BingX';
const iv = { '1m': '1m', '5m': '5m', '15m': '15m', '30m': '30m', '1h': '1h', '4h': '4h', '1D': '1d', '1W': '1w' };
const readRows = createResponseListReader(NAME, 'code', '0', 'msg');

function createTimestamp() {
  return { timestamp: Date.now() };
}

function readBingxCandle(row: unknown): ReturnType<typeof readCandleFields> {
  if (Array.isArray(row)) return readCandleFields(row);
  return [
    valueAtPath(row, 'time') ?? valueAtPath(row, 'openTime'),
    valueAtPath(row, 'open'),
    valueAtPath(row, 'high'),
    valueAtPath(row, 'low'),
    valueAtPath(row, 'close'),
    valueAtPath(row, 'volume'),
  ];
}

export function createBingxAdapter(fetchJson: FetchJson): ExchangeAdapter {
  const get = createExchangeFetchers(fetchJson, HOSTS.bingx);

  async function candlesOf(path: string, query: Record<string, string | number>) {
    const data = valueAtPath(await get.candles(path, { ...query, ...createTimestamp() }), 'data');
    if (!Array.isArray(data)) throw new Error('BingX klines');
    return parseCandles(data.map(readBingxCandle));
  }

  return {
    iv,
    max: 1000,

    async ticker(symbol) {
      const data = valueAtPath(
        await get.ticker('/openApi/spot/v1/ticker/24hr', { symbol, ...createTimestamp() }),
        'data',
      );
      const row = Array.isArray(data) ? data[0] : data;
      return createTicker(
        NAME,
        symbol,
        valueAtPath(row, 'lastPrice'),
        parseNumber(valueAtPath(row, 'openPrice')),
        valueAtPath(row, 'volume'),
      );
    },

    // The range's end is exclusive here but inclusive at BingX. With one candle too many, the page would lose its
    // oldest one.
    async klines(symbol, tf, from, to) {
      const query = {
        symbol,
        interval: getIntervalCode(NAME, iv, tf),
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
      const answer = await get.list('/openApi/spot/v1/ticker/24hr', createTimestamp());
      return readRows(answer, 'data').map((row) => ({
        sym: parseText(valueAtPath(row, 'symbol')),
        p: parsePriceIfTraded(valueAtPath(row, 'lastPrice'), valueAtPath(row, 'volume')),
        open: parseNumber(valueAtPath(row, 'openPrice')),
        at: parseNumber(valueAtPath(row, 'closeTime')) ?? parseNumber(valueAtPath(answer, 'timestamp')),
      }));
    },
  };
}

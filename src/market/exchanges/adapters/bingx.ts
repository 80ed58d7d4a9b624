import { DATA_SOURCE_HOSTS } from '../../../foundation/network/hosts';
import { getValueAtPath } from '../../../foundation/type-guards';
import {
  type ExchangeAdapter,
  type FetchJson,
  parseCandles,
  createResponseRowsReader,
  getIntervalCode,
  parsePriceIfTraded,
  parseNumber,
  readOhlcvRow,
  createExchangeFetchers,
  parseText,
  createTicker,
  RequestRefusedError,
} from './adapter';

const NAME = 'BingX';
const iv = { '1m': '1m', '5m': '5m', '15m': '15m', '30m': '30m', '1h': '1h', '4h': '4h', '1D': '1d', '1W': '1w' };
const readRows = createResponseRowsReader(NAME, 'code', '0', 'msg');

function createTimestamp() {
  return { timestamp: Date.now() };
}

function readBingxCandle(row: unknown): ReturnType<typeof readOhlcvRow> {
  if (Array.isArray(row)) return readOhlcvRow(row);
  return [
    getValueAtPath(row, 'time') ?? getValueAtPath(row, 'openTime'),
    getValueAtPath(row, 'open'),
    getValueAtPath(row, 'high'),
    getValueAtPath(row, 'low'),
    getValueAtPath(row, 'close'),
    getValueAtPath(row, 'volume'),
  ];
}

export function createBingxAdapter(fetchJson: FetchJson): ExchangeAdapter {
  const get = createExchangeFetchers(fetchJson, DATA_SOURCE_HOSTS.bingx);

  async function candlesOf(path: string, query: Record<string, string | number>) {
    const data = getValueAtPath(await get.candles(path, { ...query, ...createTimestamp() }), 'data');
    if (!Array.isArray(data)) throw new RequestRefusedError('BingX klines');
    return parseCandles(data.map(readBingxCandle));
  }

  return {
    iv,
    max: 1000,

    async ticker(symbol) {
      const data = getValueAtPath(
        await get.ticker('/openApi/spot/v1/ticker/24hr', { symbol, ...createTimestamp() }),
        'data',
      );
      const row = Array.isArray(data) ? data[0] : data;
      return createTicker(
        NAME,
        symbol,
        getValueAtPath(row, 'lastPrice'),
        parseNumber(getValueAtPath(row, 'openPrice')),
        getValueAtPath(row, 'volume'),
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
        // Without this parameter, daily candles begin at 16:00 UTC.
        timeZone: 0,
      };
      return candlesOf('/openApi/spot/v2/market/kline', query).catch(() =>
        candlesOf('/openApi/spot/v1/market/kline', query),
      );
    },

    async symbols() {
      const answer = await get.list('/openApi/spot/v1/ticker/24hr', createTimestamp());
      return readRows(answer, 'data').map((row) => ({
        sym: parseText(getValueAtPath(row, 'symbol')),
        p: parsePriceIfTraded(getValueAtPath(row, 'lastPrice'), getValueAtPath(row, 'volume')),
        open: parseNumber(getValueAtPath(row, 'openPrice')),
        at: parseNumber(getValueAtPath(row, 'closeTime')) ?? parseNumber(getValueAtPath(answer, 'timestamp')),
      }));
    },
  };
}

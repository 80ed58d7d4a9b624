import { DATA_SOURCE_HOSTS } from '../../../foundation/network/hosts';
import { DAY } from '../../../foundation/time/durations';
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
} from './adapter';

const NAME = 'Bitget';
const iv = {
  '1m': '1min',
  '5m': '5min',
  '15m': '15min',
  '30m': '30min',
  '1h': '1h',
  '4h': '4h',
  '1D': '1Dutc',
  '1W': '1Wutc',
};
const readRows = createResponseRowsReader(NAME, 'code', '00000', 'msg');

const PAGE = 1000;
const HISTORY_PAGE = 200;
const SHORT_PAGES: Readonly<Record<string, number>> = { '1D': 300, '1W': 100 };
/**
 * How many days back Bitget's endpoint for recent candles reaches, by timeframe. For all other timeframes it reaches
 * back 30 days. Older candles are requested from another endpoint.
 */
const DAYS_BACK: Readonly<Record<string, number>> = { '1h': 60, '4h': 240, '1D': 300, '1W': 700 };

function isRecent(tf: string, from: number): boolean {
  return from >= Date.now() - ((DAYS_BACK[tf] ?? 30) - 1) * DAY;
}

function getPageSize(tf: string, recent: boolean): number {
  return Math.min(recent ? PAGE : HISTORY_PAGE, SHORT_PAGES[tf] ?? PAGE);
}

export function createBitgetAdapter(fetchJson: FetchJson): ExchangeAdapter {
  const get = createExchangeFetchers(fetchJson, DATA_SOURCE_HOSTS.bitget);
  return {
    iv,
    max: PAGE,
    // One less than the page's size, because the response may include the candle at the end of the range.
    perPage: (tf, from) => (isRecent(tf, from) ? getPageSize(tf, true) : getPageSize(tf, false) - 1),

    async ticker(symbol) {
      const row = getValueAtPath(await get.ticker('/api/v2/spot/market/tickers', { symbol }), 'data', 0);
      return createTicker(
        NAME,
        symbol,
        getValueAtPath(row, 'lastPr'),
        parseNumber(getValueAtPath(row, 'open')),
        getValueAtPath(row, 'baseVolume'),
      );
    },

    // The range's end is exclusive here but inclusive at Bitget. With one candle too many, the page would lose its
    // oldest one.
    async klines(symbol, tf, from, to) {
      const recent = isRecent(tf, from);
      const query = { symbol, granularity: getIntervalCode(NAME, iv, tf), limit: getPageSize(tf, recent) };
      const answer = await (recent
        ? get.candles('/api/v2/spot/market/candles', {
            ...query,
            startTime: Math.floor(from),
            endTime: Math.ceil(to) - 1,
          })
        : get.candles('/api/v2/spot/market/history-candles', { ...query, endTime: Math.ceil(to) }));
      return parseCandles(readRows(answer, 'data').map(readOhlcvRow));
    },

    async symbols() {
      const answer = await get.list('/api/v2/spot/market/tickers');
      return readRows(answer, 'data').map((row) => ({
        sym: parseText(getValueAtPath(row, 'symbol')),
        p: parsePriceIfTraded(getValueAtPath(row, 'lastPr'), getValueAtPath(row, 'baseVolume')),
        open: parseNumber(getValueAtPath(row, 'open')),
        at: parseNumber(getValueAtPath(row, 'ts')) ?? parseNumber(getValueAtPath(answer, 'requestTime')),
      }));
    },
  };
}

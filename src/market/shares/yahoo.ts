/**
 * The module `yahoo`: quotes and candles from Yahoo Finance. They replace missing data of other sources, such as
 * TradingView's prices of shares, and also provide share splits.
 */
import { DAY, MINUTE, SECOND } from '../../foundation/time/durations';
import { DATA_SOURCE_HOSTS } from '../../foundation/network/hosts';
import { net } from '../../foundation/net';
import { QZ } from '../../foundation/qz';
import { getValueAtPath, recordOrEmpty } from '../../foundation/type-guards';
import { parseNumber, parseText } from '../exchanges/adapters/adapter';
import { isFailedJob, runJobsInParallel } from '../requests/job-pool';
import { parseVolume } from '../bars/candle-rows';
import { type ExchangeTimeframe, getCandleStart, getTimeframeLengthMs } from '../bars/timeframes';
import { unifyPriceUnits } from './unify-price-units';
import { createExchangeLocalDateConverter } from './trading-day';
import type { CandleRow, ShareSplit, TradingViewQuote } from '../types';
import { splitTimeRange } from '../bars/paged-candles';

/** Yahoo has no four-hour candles, so `fetchYahooCandleRows` builds them from hourly ones. */
type YahooTimeframe = Exclude<ExchangeTimeframe, '4h'>;
interface YahooInterval {
  code: string;
  /** The number of days that one request may cover. */
  days: number;
  /** For how many days back Yahoo has candles. */
  back: number;
}
const INTERVALS: Readonly<Record<YahooTimeframe, YahooInterval> & Record<string, YahooInterval | undefined>> = {
  '1m': { code: '1m', days: 7, back: 29 },
  '5m': { code: '5m', days: 59, back: 59 },
  '15m': { code: '15m', days: 59, back: 59 },
  '30m': { code: '30m', days: 59, back: 59 },
  '1h': { code: '60m', days: 700, back: 729 },
  '1D': { code: '1d', days: 100_000, back: 100_000 },
  '1W': { code: '1wk', days: 100_000, back: 100_000 },
};
const REQUESTS_AT_ONCE = 2;
/**
 * Requested periods begin and end at a multiple of this. Users who send a request at about the same time, as at
 * midnight, then share a cached response.
 */
const PERIOD_STEP = 5 * MINUTE;

type YahooQuote = TradingViewQuote & { type: 'index'; src: 'yahoo' };
/**
 * Candles whose prices are adjusted for all share splits up to today. `splits` lists the splits in the period of daily
 * or weekly candles, if there were any. `partial` is set if some requests failed.
 */
export type YahooCandleRows = CandleRow[] & { partial?: true; splits?: ShareSplit[] };

/**
 * The symbols that are left to try for an instrument after Yahoo has rejected others. The key contains all possible
 * symbols of the instrument, and the value contains those that are left. Both are texts separated by spaces.
 */
const remainingSymbols = new Map<string, string>();

function listPossibleSymbols(symbol: string): string[] {
  return (remainingSymbols.get(symbol) ?? symbol).split(' ');
}

/** The error when Yahoo has none of an instrument's possible symbols. */
export class YahooSymbolNotFoundError extends Error {}

/**
 * Requests an instrument's candles together with its current price, currency and time zone. `symbol` may be several
 * possible symbols, separated by spaces, which are tried in turn.
 */
async function requestChart(symbol: string, query: string, timeoutMs: number): Promise<unknown> {
  const [name = '', ...others] = listPossibleSymbols(symbol);
  const url = `https://${DATA_SOURCE_HOSTS.yahoo}/v8/finance/chart/${encodeURIComponent(name)}?${query}`;
  const answer = await net.request('GET', url, { Accept: 'application/json' }, '', timeoutMs);
  if (answer.status === 404) {
    remainingSymbols.delete(symbol);
    if (others.length > 0) {
      remainingSymbols.set(symbol, others.join(' '));
      return requestChart(symbol, query, timeoutMs);
    }
    throw new YahooSymbolNotFoundError('Yahoo HTTP 404');
  }
  if (answer.status !== 200) throw new Error(`Yahoo HTTP ${answer.status}`);
  return getValueAtPath(JSON.parse(answer.text ?? ''), 'chart', 'result', 0);
}

function readColumn(result: unknown, name: string): unknown[] {
  const list = getValueAtPath(result, 'indicators', 'quote', 0, name);
  return Array.isArray(list) ? list : [];
}

async function quote(symbol: string): Promise<YahooQuote> {
  const result = await requestChart(symbol, 'range=1d&interval=5m&includePrePost=false', 12_000);
  const meta = getValueAtPath(result, 'meta');
  const p = parseNumber(getValueAtPath(meta, 'regularMarketPrice'));
  if (p === null) throw new Error(`Yahoo: ${symbol}`);
  const before =
    parseNumber(getValueAtPath(meta, 'chartPreviousClose')) ?? parseNumber(getValueAtPath(meta, 'previousClose'));
  return {
    p,
    ch: before ? p / before - 1 : null,
    chAbs: before ? p - before : null,
    hi: parseNumber(getValueAtPath(meta, 'regularMarketDayHigh')),
    lo: parseNumber(getValueAtPath(meta, 'regularMarketDayLow')),
    open:
      readColumn(result, 'open')
        .map(parseNumber)
        .find((value) => value !== null) ?? null,
    // Yahoo's code for pence is "GBp", which could be mistaken for pounds.
    cur: parseText(getValueAtPath(meta, 'currency')).replace('GBp', 'GBX') || 'USD',
    type: 'index',
    name: parseText(getValueAtPath(meta, 'longName')) || parseText(getValueAtPath(meta, 'shortName')) || symbol,
    ts: Date.now(),
    tradedAt: 1000 * (parseNumber(getValueAtPath(meta, 'regularMarketTime')) ?? 0),
    src: 'yahoo',
  };
}

function readCandleRows(result: unknown): CandleRow[] {
  const times = getValueAtPath(result, 'timestamp');
  if (!Array.isArray(times)) return [];
  const [open, high, low, close, volumes] = ['open', 'high', 'low', 'close', 'volume'].map((name) =>
    readColumn(result, name),
  );
  const rows = times.flatMap((time, i) => {
    const [t, o, c] = [time, open?.[i], close?.[i]].map(parseNumber);
    if (t == null || o == null || c == null) return [];
    const row: CandleRow = [
      t * 1000,
      o,
      parseNumber(high?.[i]) ?? Math.max(o, c),
      parseNumber(low?.[i]) ?? Math.min(o, c),
      c,
      parseVolume(volumes?.[i]),
    ];
    return [row];
  });
  return unifyPriceUnits(rows, getValueAtPath(result, 'meta'));
}

function readSplits(result: unknown): ShareSplit[] {
  const dayOf = createExchangeLocalDateConverter(result);
  return Object.values(recordOrEmpty(getValueAtPath(result, 'events', 'splits'))).flatMap((split) => {
    const [date, many, one] = ['date', 'numerator', 'denominator'].map((name) =>
      parseNumber(getValueAtPath(split, name)),
    );
    return date && many && one ? [[dayOf(date * 1000), many / one] as const] : [];
  });
}

/**
 * Reads daily or weekly candles. Their time becomes the start of the day or week. The current day may come as a
 * separate candle and is then added to its week.
 */
function readLongCandleRows(result: unknown, tf: '1D' | '1W'): CandleRow[] {
  const dayOf = createExchangeLocalDateConverter(result);
  const bars = new Map<number, CandleRow>();
  for (const [stamp, o, h, l, c, v] of readCandleRows(result)) {
    const t = getCandleStart(dayOf(stamp), tf);
    const [, open = o, high = h, low = l, , before = null] = bars.get(t) ?? [];
    const traded = tf === '1W' && before !== null ? before + (v ?? 0) : v;
    bars.set(t, [t, open, Math.max(high, h), Math.min(low, l), c, traded]);
  }
  return [...bars.values()];
}

/**
 * Returns candles with from ≤ t < to. The list is empty if Yahoo has none. When some requests fail, the result is
 * partial. Throws if a request failed and no candles were received, or if Yahoo doesn't have the timeframe.
 */
async function history(symbol: string, tf: string, from: number, to?: number): Promise<YahooCandleRows> {
  const interval = Object.hasOwn(INTERVALS, tf) ? INTERVALS[tf] : undefined;
  if (!interval) throw new Error(`Yahoo: ${tf}`);
  const now = Date.now();
  const range = { from: Math.max(from, now - interval.back * DAY), to: Math.min(to ?? now, now) };
  const long = tf === '1D' || tf === '1W';
  const splits: ShareSplit[] = [];
  const answers = await runJobsInParallel(
    splitTimeRange(range, interval.days * DAY),
    REQUESTS_AT_ONCE,
    async (part) => {
      // A trading day can begin before midnight in UTC, for example in Sydney, so the request starts one candle
      // earlier.
      const start = long ? part.from - getTimeframeLengthMs(tf) : part.from;
      const [first, end] = [
        Math.floor(start / PERIOD_STEP) * PERIOD_STEP,
        Math.ceil(part.to / PERIOD_STEP) * PERIOD_STEP,
      ];
      const period = `period1=${first / SECOND}&period2=${end / SECOND}`;
      const result = await requestChart(
        symbol,
        `interval=${interval.code}&${period}&includePrePost=false&events=${long ? 'split' : ''}`,
        15_000,
      );
      if (!long) return readCandleRows(result);
      splits.push(...readSplits(result));
      return readLongCandleRows(result, tf);
    },
  );

  const byTime = new Map<number, CandleRow>();
  for (const answer of answers) {
    if (isFailedJob(answer)) continue;
    for (const row of answer) if (row[0] >= range.from && row[0] < range.to) byTime.set(row[0], row);
  }
  const failure = answers.find(isFailedJob);
  if (failure && byTime.size === 0) throw failure.error;
  const rows: YahooCandleRows = [...byTime.values()].toSorted((a, b) => a[0] - b[0]);
  if (failure) rows.partial = true;
  if (splits.length > 0) rows.splits = splits;
  return rows;
}

export const yahoo = {
  quote,
  history,
  /** Returns the first of several possible symbols that Yahoo hasn't rejected. */
  nameOf: (symbol: string): string => listPossibleSymbols(symbol)[0] ?? symbol,
};
QZ.yahoo = yahoo;

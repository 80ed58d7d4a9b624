/**
 * The common interface of all exchanges, and functions that read their responses. The server uses this code too, so
 * nothing here depends on the page.
 */
import { sortAndDedupeByTime } from '../../../foundation/lists';
import { getValueAtPath } from '../../../foundation/type-guards';
import { parseVolume } from '../../bars/candle-rows';
import type { ExchangeTimeframe } from '../../bars/timeframes';
import type { Candle } from '../../types';

/**
 * Requests JSON. If the response has an HTTP error status, the promise rejects with an error that has this `status`.
 * The page and the server have an implementation each.
 */
export type FetchJson = (url: string, timeoutMs: number, options?: { fresh?: boolean }) => Promise<unknown>;

export interface Ticker {
  p: number;
  /** The price of 24 hours ago; null if it isn't known. */
  open: number | null;
  /** The change over 24 hours as the exchange reports it, a fraction. */
  ch24?: number | null;
}

export interface ListedPair {
  /** The pair's symbol as the exchange writes it. */
  sym: string;
  /** The last price, or null if the pair isn't traded. */
  p: number | null;
  open?: number | null;
  /** The exchange's own time for this price, in milliseconds. Missing if the exchange reports none. */
  at?: number | null;
}

export interface ExchangeAdapter {
  /** The exchange's interval code for each timeframe. */
  iv: IntervalCodes;
  /** The largest number of candles that the exchange returns in one response. */
  max: number;
  /**
   * Returns the largest number of candles in one response, if this number depends on the timeframe and on the age of
   * the candles. Other exchanges have only `max`.
   */
  perPage?(tf: string, from: number): number;
  /** Whether the exchange returns only its latest candles. One request is then enough for any range. */
  latestOnly?: true;
  /** How many of the latest candles can be requested. Missing if the exchange has no such limit. */
  back?: number;
  /** How many requests for candles may run in parallel. Missing if the exchange allows the usual number. */
  maxParallelRequests?: number;
  ticker(symbol: string): Promise<Ticker>;
  /**
   * Requests only the price, which is a smaller request than the whole ticker. If this function is missing, the price
   * is taken from `ticker`.
   */
  price?(symbol: string): Promise<number>;
  klines(symbol: string, tf: string, from: number, to: number): Promise<Candle[]>;
  symbols(): Promise<ListedPair[]>;
}

/** An exchange's code for each timeframe. Some exchanges have codes for further ones. */
export type IntervalCodes = Readonly<Record<ExchangeTimeframe, string> & Record<string, string | undefined>>;
type Query = Readonly<Record<string, string | number>>;

/**
 * Creates the functions that request prices, tickers, candles and lists of pairs from an exchange, each with its own
 * timeout. Only candles may come from a cache.
 */
export function createExchangeFetchers(fetchJson: FetchJson, host: string) {
  const get =
    (timeoutMs: number, options?: { fresh: true }) =>
    (path: string, query: Query = {}) => {
      const pairs = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
      return fetchJson(`https://${host}${path}${pairs.length > 0 ? `?${pairs.join('&')}` : ''}`, timeoutMs, options);
    };
  const fresh = { fresh: true } as const;
  return { price: get(8000, fresh), ticker: get(10_000, fresh), candles: get(15_000), list: get(20_000, fresh) };
}

/** Returns the exchange's interval code for a timeframe. Throws when it has none. */
export function getIntervalCode(exchange: string, codes: IntervalCodes, timeframe: string): string {
  const code = Object.hasOwn(codes, timeframe) ? codes[timeframe] : undefined;
  if (!code) throw new Error(`${exchange}: ${timeframe}`);
  return code;
}

/** Reads a number. Missing, empty and invalid values are null, never 0. */
export function parseNumber(value: unknown): number | null {
  if (typeof value === 'string' ? value.trim() === '' : typeof value !== 'number') return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

export function parseSecondsAsMs(value: unknown): number | null {
  const time = parseNumber(value);
  return time === null ? null : time * 1000;
}

export function parseText(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}

/**
 * Returns the price, or null if the pair had no volume in the last 24 hours. Exchanges keep listing pairs that they
 * have closed, and still report the last price of these pairs.
 */
export function parsePriceIfTraded(price: unknown, volume24Hours?: unknown): number | null {
  return parseNumber(volume24Hours) === 0 ? null : parseNumber(price);
}

/** The error for a pair that the exchange lists but that isn't traded there any more. */
export class PairNoLongerTradedError extends Error {}

/** Creates a ticker. Throws when there is no price, or when the pair had no volume in the last 24 hours. */
export function createTicker(
  exchange: string,
  symbol: string,
  price: unknown,
  price24HoursAgo: number | null,
  volume24Hours?: unknown,
): Ticker {
  const p = parsePriceIfTraded(price, volume24Hours);
  if (p === null)
    throw new (parseNumber(volume24Hours) === 0 ? PairNoLongerTradedError : Error)(`${exchange}: ${symbol}`);
  return { p, open: price24HoursAgo };
}

/** The error for a request that the exchange has answered, but not with data. Often it doesn't know the pair. */
export class RequestRefusedError extends Error {}

export function requireList(exchange: string, answer: unknown): unknown[] {
  if (Array.isArray(answer)) return answer;
  throw new RequestRefusedError(
    `${exchange}: ${parseText(getValueAtPath(answer, 'msg')) || parseText(getValueAtPath(answer, 'message')) || 'no list'}`,
  );
}

/**
 * Creates a function that reads a list from an exchange's response. Several exchanges report errors with HTTP status
 * 200 and their own code. These must be thrown: an empty list would mean that nothing was traded.
 */
export function createResponseRowsReader(
  exchange: string,
  statusField: string,
  successStatus: string,
  messageField: string,
) {
  return (answer: unknown, ...path: string[]): unknown[] => {
    const rows = getValueAtPath(answer, ...path);
    if (Array.isArray(rows) && parseText(getValueAtPath(answer, statusField)) === successStatus) return rows;
    throw new RequestRefusedError(
      `${exchange}: ${parseText(getValueAtPath(answer, messageField)) || parseText(getValueAtPath(answer, statusField)) || 'no data'}`,
    );
  };
}

type RawCandle = readonly [time: unknown, open: unknown, high: unknown, low: unknown, close: unknown, volume: unknown];

/** Converts an exchange's rows to candles in ascending order. Rows with an invalid time or price are dropped. */
export function parseCandles(rows: readonly RawCandle[]): Candle[] {
  const read: Candle[] = [];
  for (const row of rows) {
    const [t, o, h, l, c] = row.map(parseNumber);
    if (t == null || o == null || h == null || l == null || c == null) continue;
    read.push({ t, o, h, l, c, v: parseVolume(row[5]) });
  }
  return sortAndDedupeByTime(read);
}

/** Reads a candle whose fields are in the usual order: time, open, high, low, close, volume in the base coin. */
export function readOhlcvRow(row: unknown): RawCandle {
  return [
    getValueAtPath(row, 0),
    getValueAtPath(row, 1),
    getValueAtPath(row, 2),
    getValueAtPath(row, 3),
    getValueAtPath(row, 4),
    getValueAtPath(row, 5),
  ];
}

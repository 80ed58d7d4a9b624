/** The one form of all exchanges, and how their answers are read. Nothing here knows the page. */
import { byTime } from '../../../foundation/lists';
import { valueAtPath } from '../../../foundation/type-guards';
import { volume } from '../../bars/candle-rows';
import type { Candle } from '../../types';

/** The transport: parsed JSON, or an error with the HTTP `status`. The page routes it, the server asks itself. */
export type FetchJson = (url: string, timeoutMs: number, options?: { fresh?: boolean }) => Promise<unknown>;

export interface Ticker {
  p: number;
  /** 24 hours ago. */
  open: number | null;
  /** The change since then as the exchange itself tells it, a fraction. */
  ch24?: number | null;
}

export interface ListedPair {
  /** In the exchange's own spelling. */
  sym: string;
  /** Null when nobody trades it. */
  p: number | null;
  open?: number | null;
  /** When the exchange made these data. */
  at?: number | null;
}

export interface ExchangeAdapter {
  /** Timeframe code → the exchange's interval code. */
  iv: Intervals;
  /** Candles a request. */
  max: number;
  /** Where that depends on the candles' length and age: how many, from a moment on. */
  perPage?(tf: string, from: number): number;
  /** The exchange gives only its latest candles, so one request serves any range. */
  latestOnly?: true;
  /** How many candles back the exchange serves. */
  back?: number;
  /** How many pages of candles it may be asked for at once, where that is fewer than usual. */
  maxParallelRequests?: number;
  ticker(symbol: string): Promise<Ticker>;
  /** Where the price alone is a lighter request than the ticker. */
  price?(symbol: string): Promise<number>;
  klines(symbol: string, tf: string, from: number, to: number): Promise<Candle[]>;
  symbols(): Promise<ListedPair[]>;
}

export type Intervals = Readonly<Record<string, string | undefined>>;
type Query = Readonly<Record<string, string | number>>;

/** The kinds of requests, each with its time limit; prices must not come from a store. */
export function createExchangeRequests(ask: FetchJson, host: string) {
  const get =
    (timeoutMs: number, options?: { fresh: true }) =>
    (path: string, query: Query = {}) => {
      const pairs = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
      return ask(`https://${host}${path}${pairs.length > 0 ? `?${pairs.join('&')}` : ''}`, timeoutMs, options);
    };
  const fresh = { fresh: true } as const;
  return { price: get(8000, fresh), ticker: get(10_000, fresh), candles: get(15_000), list: get(20_000, fresh) };
}

export function interval(exchange: string, codes: Intervals, tf: string): string {
  const code = Object.hasOwn(codes, tf) ? codes[tf] : undefined;
  if (!code) throw new Error(`${exchange}: ${tf}`);
  return code;
}

/** Missing, empty and unreadable numbers are null, never 0. */
export function num(value: unknown): number | null {
  if (typeof value === 'string' ? value.trim() === '' : typeof value !== 'number') return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

export function seconds(value: unknown): number | null {
  const time = num(value);
  return time === null ? null : time * 1000;
}

export function text(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}

/**
 * Exchanges go on naming pairs that they have closed, with the last price they ever had. Where nothing
 * was traded for a whole day, that price is none of now.
 */
export function lastPrice(price: unknown, dayVolume?: unknown): number | null {
  return num(dayVolume) === 0 ? null : num(price);
}

/** The exchange has answered: nobody trades the pair there any more. */
export class UntradedPairError extends Error {}

/** A ticker is worth nothing without its price. */
export function ticker(
  exchange: string,
  symbol: string,
  price: unknown,
  open: number | null,
  dayVolume?: unknown,
): Ticker {
  const p = lastPrice(price, dayVolume);
  if (p === null) throw new (num(dayVolume) === 0 ? UntradedPairError : Error)(`${exchange}: ${symbol}`);
  return { p, open };
}

export function list(exchange: string, answer: unknown): unknown[] {
  if (Array.isArray(answer)) return answer;
  throw new Error(
    `${exchange}: ${text(valueAtPath(answer, 'msg')) || text(valueAtPath(answer, 'message')) || 'no list'}`,
  );
}

/**
 * Several exchanges refuse with HTTP 200 and a code of their own. Such a refusal is an error:
 * read as an empty list it would say that nothing was traded.
 */
export function createListReader(exchange: string, code: string, accepted: string, message: string) {
  return (answer: unknown, ...path: string[]): unknown[] => {
    const rows = valueAtPath(answer, ...path);
    if (Array.isArray(rows) && text(valueAtPath(answer, code)) === accepted) return rows;
    throw new Error(
      `${exchange}: ${text(valueAtPath(answer, message)) || text(valueAtPath(answer, code)) || 'no data'}`,
    );
  };
}

type RawCandle = readonly [time: unknown, open: unknown, high: unknown, low: unknown, close: unknown, volume: unknown];

/** Rows of any exchange as candles, ascending. A row that doesn't read as numbers is dropped. */
export function candles(rows: readonly RawCandle[]): Candle[] {
  const read: Candle[] = [];
  for (const row of rows) {
    const [t, o, h, l, c] = row.map(num);
    if (t == null || o == null || h == null || l == null || c == null) continue;
    read.push({ t, o, h, l, c, v: volume(row[5]) });
  }
  return byTime(read);
}

/** The usual order of a candle's fields: time, open, high, low, close, base volume. */
export function plain(row: unknown): RawCandle {
  return [
    valueAtPath(row, 0),
    valueAtPath(row, 1),
    valueAtPath(row, 2),
    valueAtPath(row, 3),
    valueAtPath(row, 4),
    valueAtPath(row, 5),
  ];
}

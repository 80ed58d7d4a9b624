/**
 * What all simulated services share: the form of their requests and responses, the formats of numbers, and the
 * generation of candles.
 */
import { DAY, HOUR, MINUTE, SECOND, WEEK } from '../../src/foundation/time/durations';
import { getCandleStart } from '../../src/market/bars/timeframes';
import type { Timeframe } from '../../src/market/types';
import type { Bar } from './price-generator';
import type { Pair } from './coins';

export interface ServiceRequest {
  path: string;
  query: URLSearchParams;
  body: string;
  /** The request's headers, with their names in lower case. */
  headers: Readonly<Record<string, string>>;
  now: number;
}

export interface ServiceResponse {
  status: number;
  type: string;
  body: string | Uint8Array;
}

/**
 * Simulates an outside service: returns the response to a request, or undefined if the service doesn't have the
 * requested path.
 */
export type SimulatedService = (request: ServiceRequest) => ServiceResponse | undefined;

export function createJsonResponse(value: unknown, status = 200): ServiceResponse {
  return { status, type: 'application/json; charset=utf-8', body: JSON.stringify(value) };
}

export function createXmlResponse(text: string): ServiceResponse {
  return { status: 200, type: 'text/xml; charset=utf-8', body: `<?xml version="1.0" encoding="utf-8"?>\n${text}` };
}

/** Formats a price as exchanges do: with a number of decimals that depends on the price, and without an exponent. */
export function formatPrice(value: number): string {
  const digits = Math.max(0, 5 - Math.floor(Math.log10(Math.max(value, 1e-12))));
  return value.toFixed(Math.min(digits, 14));
}

export function formatAmount(value: number): string {
  return value.toFixed(value < 100 ? 4 : 2);
}

export interface DailyTicker extends Bar {
  /** The change over the last 24 hours, as a fraction. */
  change: number;
  /** The volume in the quote currency. */
  turnover: number;
}

export function getDailyTicker(pair: Pick<Pair, 'bar' | 'listed'>, now: number): DailyTicker {
  const bar = pair.bar(Math.max(pair.listed, now - DAY), now);
  return { ...bar, change: bar.c / bar.o - 1, turnover: (bar.v * (bar.o + bar.c)) / 2 };
}

export interface SimulatedCandle extends Bar {
  t: number;
  /** When the next candle begins. */
  end: number;
}

const CANDLE_LENGTHS: Readonly<Record<string, number>> = {
  '1s': SECOND,
  '1m': MINUTE,
  '5m': 5 * MINUTE,
  '15m': 15 * MINUTE,
  '30m': 30 * MINUTE,
  '1h': HOUR,
  '4h': 4 * HOUR,
  '1D': DAY,
  '1W': WEEK,
};

export interface CandleQuery {
  /**
   * The earliest time at which a candle may open. If it is undefined, the response has the latest `limit` candles up to
   * `to`.
   */
  from?: number | undefined;
  /** The latest time at which a candle may open. The default is now. */
  to?: number | undefined;
  limit: number;
  /** Which candles are returned if the period has more than `limit`. */
  keep: 'oldest' | 'newest';
  /** How long before midnight (UTC) the exchange's days begin, in milliseconds. */
  early?: number;
}

/**
 * Returns by how many milliseconds a candle begins before midnight (UTC) at exchanges that use the time zone of
 * Singapore. Only candles of a day or a week are affected; for all others the result is 0.
 */
export function getSingaporeCandleOffsetMs(timeframe: string): number {
  return timeframe === '1D' || timeframe === '1W' ? 8 * HOUR : 0;
}

/** Parses a query parameter. Returns undefined if the parameter is missing or isn't a number. */
export function parseQueryNumber(value: string | null): number | undefined {
  return value === null || value === '' || !Number.isFinite(Number(value)) ? undefined : Number(value);
}

/** The candles that open in the requested period, oldest first. The last one may still be open. */
export function generateCandles(
  pair: Pair,
  timeframe: string,
  { from, to, limit, keep, early = 0 }: CandleQuery,
  now: number,
): SimulatedCandle[] {
  const length = CANDLE_LENGTHS[timeframe];
  if (!length) return [];
  const getOpenTime = (time: number) => getCandleStart(time + early, timeframe as Timeframe) - early;
  const last = getOpenTime(Math.min(to ?? now, now, pair.closed ?? now));
  const newest = last - (limit - 1) * length;
  const wanted = from === undefined ? newest : getOpenTime(from + length - 1);
  const bars: SimulatedCandle[] = [];
  for (
    let t = Math.max(wanted, getOpenTime(pair.listed), keep === 'newest' ? newest : 0);
    t <= last && bars.length < limit;
    t += length
  ) {
    bars.push({ t, end: t + length, ...pair.bar(t, Math.min(t + length, now)) });
  }
  return bars;
}

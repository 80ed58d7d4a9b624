/** What the answers of all simulated services share. */
import { DAY, HOUR, MINUTE, SECOND, WEEK } from '../../src/foundation/time/durations';
import { align } from '../../src/market/bars/timeframes';
import type { Timeframe } from '../../src/market/types';
import type { Bar } from './price-path';
import type { Pair } from './coins';

export interface ServiceRequest {
  path: string;
  query: URLSearchParams;
  body: string;
  /** Names in small letters. */
  headers: Readonly<Record<string, string>>;
  now: number;
}

export interface ServiceAnswer {
  status: number;
  type: string;
  body: string | Uint8Array;
}

/** Undefined where the service has no such path. */
export type SimulatedService = (asked: ServiceRequest) => ServiceAnswer | undefined;

export function json(value: unknown, status = 200): ServiceAnswer {
  return { status, type: 'application/json; charset=utf-8', body: JSON.stringify(value) };
}

export function xmlAnswer(text: string): ServiceAnswer {
  return { status: 200, type: 'text/xml; charset=utf-8', body: `<?xml version="1.0" encoding="utf-8"?>\n${text}` };
}

/** As exchanges write prices: a fixed number of decimals that suits the size, never an exponent. */
export function price(value: number): string {
  const digits = Math.max(0, 5 - Math.floor(Math.log10(Math.max(value, 1e-12))));
  return value.toFixed(Math.min(digits, 14));
}

export function amount(value: number): string {
  return value.toFixed(value < 100 ? 4 : 2);
}

export interface DailyTicker extends Bar {
  /** Against the price of 24 hours ago, as a fraction. */
  change: number;
  /** In the currency of the quote. */
  turnover: number;
}

export function getDailyTicker(pair: Pick<Pair, 'bar' | 'listed'>, now: number): DailyTicker {
  const bar = pair.bar(Math.max(pair.listed, now - DAY), now);
  return { ...bar, change: bar.c / bar.o - 1, turnover: (bar.v * (bar.o + bar.c)) / 2 };
}

export interface SimulatedCandle extends Bar {
  t: number;
  /** When the next one begins. */
  end: number;
}

const LENGTHS: Readonly<Record<string, number>> = {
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
  /** The first moment at which a candle may open; missing: as many as fit before `to`. */
  from?: number | undefined;
  /** The last such moment; missing: now. */
  to?: number | undefined;
  limit: number;
  /** Which candles stay when the span holds more than the limit. */
  keep: 'oldest' | 'newest';
  /** Where the exchange's days begin: so much before midnight, UTC. */
  early?: number;
}

/** Some exchanges count their days and weeks by the clock of Singapore, unless they are asked otherwise. */
export function getSingaporeDayOffset(tf: string): number {
  return tf === '1D' || tf === '1W' ? 8 * HOUR : 0;
}

/** A missing or empty number of a query is undefined. */
export function number(value: string | null): number | undefined {
  return value === null || value === '' || !Number.isFinite(Number(value)) ? undefined : Number(value);
}

/** The candles that open within the span, oldest first. The last one may still be open. */
export function candles(
  pair: Pair,
  tf: string,
  { from, to, limit, keep, early = 0 }: CandleQuery,
  now: number,
): SimulatedCandle[] {
  const length = LENGTHS[tf];
  if (!length) return [];
  const opening = (time: number) => align(time + early, tf as Timeframe) - early;
  const last = opening(Math.min(to ?? now, now, pair.closed ?? now));
  const newest = last - (limit - 1) * length;
  const wanted = from === undefined ? newest : opening(from + length - 1);
  const bars: SimulatedCandle[] = [];
  for (
    let t = Math.max(wanted, opening(pair.listed), keep === 'newest' ? newest : 0);
    t <= last && bars.length < limit;
    t += length
  ) {
    bars.push({ t, end: t + length, ...pair.bar(t, Math.min(t + length, now)) });
  }
  return bars;
}

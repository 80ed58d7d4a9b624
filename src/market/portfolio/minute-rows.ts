/** Caches minute candles for the portfolio's chart, with the periods for which they are complete. */
import { MINUTE } from '../../foundation/time/durations';
import { ex } from '../ex';
import { sliceRowsByTime, mergeCandleRows } from '../bars/candle-rows';
import type { OhlcRow } from './hourly-prices';
import type { MarketKey } from '../types';

export type MinuteInterval = '1m' | '5m' | '15m';
export type MinuteRows = OhlcRow[] & { partial?: true };

interface CachedMinutes {
  rows: OhlcRow[];
  /** The periods in which no candle is missing. They don't overlap. */
  spans: [from: number, to: number][];
}

const MAX_ROWS = 12_000;
/** The candles of the last two minutes may still change, so the cache doesn't count them as complete. */
const CHANGEABLE_PERIOD = 2 * MINUTE;
/** Stored minute candles are shown without waiting for a download if at most this much time is missing at their end. */
export const MINUTE_CACHE_MAX_AGE = 5 * MINUTE;

const cache = new Map<string, CachedMinutes>();

function getCacheEntry(key: MarketKey, interval: MinuteInterval): CachedMinutes {
  const name = `${key}|${interval}`;
  const known = cache.get(name) ?? { rows: [], spans: [] };
  cache.set(name, known);
  return known;
}

function isComplete({ spans }: CachedMinutes, from: number, to: number): boolean {
  return spans.some((span) => span[0] <= from && span[1] >= to);
}

function addSpan(cached: CachedMinutes, from: number, to: number): void {
  if (to <= from) return;
  const joined: [number, number] = [from, to];
  const apart = cached.spans.filter(([start, end]) => {
    if (end < from || start > to) return true;
    joined[0] = Math.min(joined[0], start);
    joined[1] = Math.max(joined[1], end);
    return false;
  });
  cached.spans = [...apart, joined];
}

function trim(cached: CachedMinutes): void {
  if (cached.rows.length <= MAX_ROWS) return;
  cached.rows.splice(0, cached.rows.length - MAX_ROWS);
  const first = cached.rows[0]?.[0] ?? 0;
  cached.spans = cached.spans
    .filter(([, end]) => end > first)
    .map(([start, end]): [number, number] => [Math.max(start, first), end]);
}

/**
 * Returns a market's minute candles from the cache, or downloads them. A period that reaches into the last minute is
 * always downloaded. The result has `partial` if candles are missing.
 */
export async function loadMinuteCandles(
  key: MarketKey,
  interval: MinuteInterval,
  from: number,
  to: number,
): Promise<MinuteRows> {
  const cached = getCacheEntry(key, interval);
  const now = Date.now();
  if (isComplete(cached, from, to) && to < now - MINUTE) return sliceRowsByTime(cached.rows, from - 1, to);
  const candles = await ex.klinesRange(key, interval, from, to);
  mergeCandleRows(
    cached.rows,
    candles.map(({ t, o, h, l, c }): OhlcRow => [t, o, h, l, c]),
  );
  if (!candles.partial) addSpan(cached, from, Math.min(to, now - CHANGEABLE_PERIOD));
  const rows: MinuteRows = sliceRowsByTime(cached.rows, from - 1, to);
  if (candles.partial) rows.partial = true;
  trim(cached);
  return rows;
}

/** Returns the cached rows of a period, or null if they are incomplete. Only the last few minutes may be missing. */
export function getCachedMinuteRows(
  key: MarketKey,
  interval: MinuteInterval,
  from: number,
  to: number,
): OhlcRow[] | null {
  const cached = getCacheEntry(key, interval);
  return isComplete(cached, from, Math.min(to, Date.now() - MINUTE_CACHE_MAX_AGE))
    ? sliceRowsByTime(cached.rows, from - 1, to)
    : null;
}

export function clearMinuteCandleCache(): void {
  cache.clear();
}

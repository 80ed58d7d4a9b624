/** Lists of candle rows, in ascending order with one row per time: searching, merging, and building longer candles. */
import { binarySearch } from '../../foundation/lists';
import { getCandleStart, getCandleEnd } from './timeframes';
import type { Candle, CandleRow, Timeframe } from '../types';

/** A stored candle row. Older files and the cache of hourly prices have no volume. */
export type StoredCandleRow = readonly [t: number, o: number, h: number, l: number, c: number, v?: number | null];
type TimedRow = readonly [t: number, ...rest: unknown[]];

/** Reads a candle's volume. A missing or invalid one is null, never 0. */
export function parseVolume(value: unknown): number | null {
  if (value == null || value === '') return null;
  const v = Number(value);
  return Number.isFinite(v) && v >= 0 ? v : null;
}

export function toCandle(row: StoredCandleRow): Candle {
  return { t: row[0], o: row[1], h: row[2], l: row[3], c: row[4], v: parseVolume(row[5]) };
}

export function toCandleRow(candle: Omit<Candle, 'v'> & { v?: unknown }): CandleRow {
  return [candle.t, candle.o, candle.h, candle.l, candle.c, parseVolume(candle.v)];
}

/** Marks a list as partial when any of the lists that it was made from is partial. */
export function copyPartialFlag<List extends { partial?: true }>(
  list: List,
  ...parts: readonly { partial?: true }[]
): List {
  if (parts.some(({ partial }) => partial)) list.partial = true;
  return list;
}

export function findFirstRowIndexFrom(rows: readonly TimedRow[], moment: number): number {
  return binarySearch(0, rows.length, (i) => (rows[i]?.[0] ?? Infinity) < moment);
}

export function sliceRowsByTime<Row extends TimedRow>(rows: readonly Row[], from: number, to: number): Row[] {
  return rows.slice(findFirstRowIndexFrom(rows, from), findFirstRowIndexFrom(rows, to));
}

function sortRowsByTime<Row extends TimedRow>(rows: readonly Row[]): readonly Row[] {
  for (let i = 1; i < rows.length; i++) {
    if ((rows[i]?.[0] ?? 0) < (rows[i - 1]?.[0] ?? 0)) return rows.toSorted((a, b) => a[0] - b[0]);
  }
  return rows;
}

/**
 * Merges new rows into a stored list, in place. A new row replaces the stored row of the same time. If several new rows
 * have the same time, the last of them is used.
 */
export function mergeCandleRows<Row extends TimedRow>(stored: Row[], fresh: readonly Row[]): void {
  const rows = sortRowsByTime(fresh);
  const first = rows[0];
  if (!first) return;
  const rest = stored.splice(findFirstRowIndexFrom(stored, first[0]));
  let next = 0;
  for (const row of rows) {
    for (let old = rest[next]; old && old[0] <= row[0]; old = rest[++next]) {
      if (old[0] < row[0]) stored.push(old);
    }
    if (stored.at(-1)?.[0] === row[0]) stored.pop();
    stored.push(row);
  }
  for (; next < rest.length; next++) {
    const old = rest[next];
    if (old) stored.push(old);
  }
}

/**
 * Combines ascending rows into longer candles. A candle's volume is null if the volume of any of its rows is unknown.
 */
export function aggregateCandles(rows: readonly StoredCandleRow[], tf: Timeframe): Candle[] {
  const candles: Candle[] = [];
  let candle: Candle | undefined;
  let end = -Infinity;
  for (const row of rows) {
    const t = row[0];
    const v = parseVolume(row[5]);
    if (!candle || t >= end) {
      const start = getCandleStart(t, tf);
      end = getCandleEnd(start, tf);
      candle = { t: start, o: row[1], h: row[2], l: row[3], c: row[4], v };
      candles.push(candle);
      continue;
    }
    if (row[2] > candle.h) candle.h = row[2];
    if (row[3] < candle.l) candle.l = row[3];
    candle.c = row[4];
    candle.v = candle.v === null || v === null ? null : candle.v + v;
  }
  return candles;
}

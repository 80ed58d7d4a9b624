/**
 * A candle series is stored in chunks, one file each: minute candles by UTC day, hourly ones by month, daily ones by
 * year.
 */
import type { BaseTimeframe } from '../bars/timeframes';
import type { InstrumentKey } from '../types';

/**
 * The UTC day, month or year of a chunk, such as "20240305", "202403" or "2024". Sorted as text, the ids of one
 * timeframe are in order of time.
 */
export type ChunkId = string;

const DIGITS: Readonly<Record<BaseTimeframe, number>> = { '1m': 8, '1h': 6, '1D': 4 };

export function getChunkId(time: number, tf: BaseTimeframe): ChunkId {
  return new Date(time).toISOString().replaceAll('-', '').slice(0, DIGITS[tf]);
}

export interface ChunkPeriod {
  start: number;
  end: number;
}

export function getChunkPeriod(id: ChunkId): ChunkPeriod {
  const year = Number(id.slice(0, 4));
  const month = id.length > 4 ? Number(id.slice(4, 6)) - 1 : 0;
  const day = id.length > 6 ? Number(id.slice(6, 8)) : 1;
  const end =
    id.length > 6 ? Date.UTC(year, month, day + 1) : id.length > 4 ? Date.UTC(year, month + 1) : Date.UTC(year + 1, 0);
  return { start: Date.UTC(year, month, day), end };
}

/** Groups rows by their chunk and keeps their order in each group. */
export function groupRowsByChunk<Row extends readonly [t: number, ...rest: unknown[]]>(
  rows: readonly Row[],
  tf: BaseTimeframe,
): Map<ChunkId, Row[]> {
  const groups = new Map<ChunkId, Row[]>();
  let group: Row[] = [];
  let period: ChunkPeriod = { start: 0, end: 0 };
  for (const row of rows) {
    if (row[0] < period.start || row[0] >= period.end) {
      const id = getChunkId(row[0], tf);
      period = getChunkPeriod(id);
      group = groups.get(id) ?? [];
      groups.set(id, group);
    }
    group.push(row);
  }
  return groups;
}

const LONGEST_NAME = 40;

function hash(text: string): string {
  let sum = 0;
  for (let i = 0; i < text.length; i++) sum = (Math.imul(sum, 31) + text.charCodeAt(i)) | 0;
  return (sum >>> 0).toString(36);
}

/** Makes an instrument key usable as a part of a file name. */
export function convertInstrumentKeyToFileName(key: InstrumentKey): string {
  const name = key.replace(/[^A-Za-z0-9._-]+/g, '_');
  return name.length <= LONGEST_NAME ? name : `${name.slice(0, 30)}_${hash(key)}`;
}

export function getChunkFileName(key: InstrumentKey, tf: BaseTimeframe, id: ChunkId): string {
  return `qz-c-${convertInstrumentKeyToFileName(key)}-${tf}-${id}`;
}

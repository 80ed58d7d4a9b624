/** The storage of the candle archive: chunks of rows, the index that lists them, and what is written when. */
import { isOlderThan } from '../../foundation/time/age';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { groupByChunk, getChunkFileName, getChunkPeriod, type ChunkId } from './chunks';
import { sliceRowsByTime, mergeCandleRows, volume, type StoredRow } from '../bars/candle-rows';
import { BASE, KEEP, type BaseTimeframe } from '../bars/timeframes';
import type { InstrumentKey, ShareSplit } from '../types';

/** Where the archive is kept; when it isn't available the archive lives in memory. */
export interface ArchiveStorage {
  readonly available: boolean;
  load(name: string): unknown;
  /** False when it could not be written. */
  save(name: string, record: unknown): boolean;
  remove(name: string): void;
}

/** What is known of one instrument in one base timeframe. */
export interface ArchivedSeries {
  /** Chunks and their numbers of rows. */
  c: Record<ChunkId, number>;
  n?: number;
  first?: number | null;
  last?: number | null;
  /** The oldest chunk when `first` and `last` were read from the chunks. */
  fid?: ChunkId | null;
  /** When the newest candles were last asked for. */
  sync?: number;
  /** Set once the series was brought up to date with volumes. */
  volumeV?: 1;
  err?: string | null;
  via?: string;
  /** Of a share's days. Missing until they were asked for. */
  splits?: ShareSplit[];
  /** Holes asked for already, by the time of the candle before them. */
  tried?: Record<number, 1>;
  /** There is nothing older than `first`. */
  full?: boolean;
  /** No older piece is asked for before this moment. */
  backAt?: number;
}

interface Index {
  v: 2;
  s: Record<InstrumentKey, Partial<Record<BaseTimeframe, ArchivedSeries>>>;
  ts: number;
}

interface Chunk {
  key: InstrumentKey;
  tf: BaseTimeframe;
  id: ChunkId;
  rows: StoredRow[];
  /** It isn't on the device as it is here. */
  dirty: boolean;
  /** The device had no room for it when it was last written. */
  refused?: boolean;
}

const INDEX_FILE = 'qz-cidx';
/** About 20 MB. */
const MAX_CHUNKS = 320;
/** So many changed chunks are written at once; more are spread out. */
const WRITE_AT_ONCE = 3;
const WRITE_PAUSE = 40;
const BYTES_PER_CANDLE = 46;
const TAIL_SPAN: Readonly<Record<BaseTimeframe, number>> = { '1m': 2.2 * DAY, '1h': 30 * DAY, '1D': 6 * 365 * DAY };
const TAIL_TTL = 30 * MINUTE;
/** Another portfolio of this device may hold what the open one doesn't, and is opened now and then. */
const UNUSED_MS = 30 * DAY;

function emptyIndex(): Index {
  return { v: 2, s: {}, ts: 0 };
}

function chunkIds(series: ArchivedSeries): ChunkId[] {
  return Object.keys(series.c).toSorted();
}

export class CandleArchive {
  private index: Index | null = null;
  private indexChanged = false;
  /** In the order of last use. */
  private chunks = new Map<string, Chunk>();
  private versions = new Map<string, number>();
  private tails = new Map<string, { rows: StoredRow[]; version: number; at: number }>();
  private writing: ReturnType<typeof setTimeout> | null = null;
  /** Series whose newest rows were looked for since the start: the index may name some that the device never took. */
  private readonly found = new WeakSet<ArchivedSeries>();
  /** The device has no room for all of it. */
  saveFailed = false;

  constructor(private readonly files: ArchiveStorage) {}

  /** Reads the index on first use. */
  private open(): Index {
    if (!this.index) {
      const stored = this.files.available ? (this.files.load(INDEX_FILE) as Partial<Index> | null) : null;
      this.index = stored?.v === 2 && stored.s ? { v: 2, s: stored.s, ts: stored.ts ?? 0 } : emptyIndex();
    }
    return this.index;
  }

  series(key: InstrumentKey, tf: BaseTimeframe): ArchivedSeries {
    const ofKey = (this.open().s[key] ??= {});
    return (ofKey[tf] ??= { c: {} });
  }

  /**
   * The series as its files hold it. The app may have been killed, or the device full, between the
   * writing of a chunk and of the index: then `last` is read anew, or the rows in between would never be asked for.
   */
  checked(key: InstrumentKey, tf: BaseTimeframe): ArchivedSeries {
    const series = this.series(key, tf);
    const newest = chunkIds(series).at(-1);
    if (newest) this.chunk(key, tf, newest);
    if (newest && series.fid == null) this.readEnds(key, tf, series);
    return series;
  }

  /** Candles that ended by this moment were stored after their end: their closes stay. */
  getSettledTime(key: InstrumentKey, tf: BaseTimeframe): number {
    const series = this.series(key, tf);
    if (!this.found.has(series)) {
      for (const id of chunkIds(series).slice(-2)) this.chunk(key, tf, id);
      this.checked(key, tf);
      this.found.add(series);
    }
    const { last, sync = 0, err } = series;
    // After a failure `sync` only times the next try.
    return Math.max(last ?? 0, err ? 0 : sync);
  }

  /** To be called after a change of a series record. */
  touch(): void {
    this.indexChanged = true;
  }

  setLastSyncTime(at: number): void {
    this.open().ts = at;
    this.touch();
  }

  private chunk(key: InstrumentKey, tf: BaseTimeframe, id: ChunkId): Chunk {
    const name = `${key}|${tf}|${id}`;
    let chunk = this.chunks.get(name);
    if (chunk) this.chunks.delete(name);
    else chunk = this.read(key, tf, id);
    if (this.files.available) this.evict();
    this.chunks.set(name, chunk);
    return chunk;
  }

  private read(key: InstrumentKey, tf: BaseTimeframe, id: ChunkId): Chunk {
    const stored = this.files.available
      ? (this.files.load(getChunkFileName(key, tf, id)) as { rows?: unknown } | null)
      : null;
    const rows = Array.isArray(stored?.rows) ? (stored.rows as StoredRow[]) : [];
    const series = this.series(key, tf);
    const named = series.c[id] ?? 0;
    if (id in series.c && named !== rows.length) {
      series.c[id] = rows.length;
      series.fid = null;
      if (rows.length < named) this.askAnewAfter(key, tf, series, id);
      this.touch();
    }
    return { key, tf, id, rows, dirty: false };
  }

  /** Some of its rows were never written: only the end of a series is asked for, so what follows the hole goes. */
  private askAnewAfter(key: InstrumentKey, tf: BaseTimeframe, series: ArchivedSeries, hole: ChunkId): void {
    delete series.sync;
    for (const id of chunkIds(series)) if (id > hole) this.dropChunk(key, tf, series, id);
  }

  private dropChunk(key: InstrumentKey, tf: BaseTimeframe, series: ArchivedSeries, id: ChunkId): void {
    delete series.c[id];
    this.chunks.delete(`${key}|${tf}|${id}`);
    if (this.files.available) this.files.remove(getChunkFileName(key, tf, id));
  }

  /** Makes room for one more. What the device has no room for is nowhere else, and stays. */
  private evict(): void {
    for (const [name, chunk] of this.chunks) {
      if (this.chunks.size < MAX_CHUNKS) return;
      if (chunk.dirty && !chunk.refused) this.write(chunk);
      if (!chunk.dirty) this.chunks.delete(name);
    }
  }

  /** Stored rows with from ≤ t < to; they are the archive's own and never changed by who reads them. */
  rows(key: InstrumentKey, tf: BaseTimeframe, from = 0, to = Infinity): StoredRow[] {
    const rows: StoredRow[] = [];
    for (const id of chunkIds(this.series(key, tf))) {
      const period = getChunkPeriod(id);
      if (period.end <= from || period.start >= to) continue;
      for (const row of sliceRowsByTime(this.chunk(key, tf, id).rows, from, to)) rows.push(row);
    }
    return rows;
  }

  /** The newest rows, as many as the table of changes needs. */
  tail(key: InstrumentKey, tf: BaseTimeframe): readonly StoredRow[] {
    const name = `${key}|${tf}`;
    const version = this.versions.get(name) ?? 0;
    const now = Date.now();
    const kept = this.tails.get(name);
    if (kept && kept.version === version && !isOlderThan(kept.at, TAIL_TTL)) return kept.rows;
    const rows = this.rows(key, tf, now - TAIL_SPAN[tf]);
    this.tails.set(name, { rows, version, at: now });
    return rows;
  }

  merge(key: InstrumentKey, tf: BaseTimeframe, rows: readonly StoredRow[]): void {
    const keepFrom = Date.now() - KEEP[tf];
    const series = this.series(key, tf);
    const fresh = rows
      .filter((row) => row[0] >= keepFrom)
      .map((row): StoredRow => [row[0], row[1], row[2], row[3], row[4], volume(row[5])]);
    for (const [id, group] of groupByChunk(fresh, tf)) {
      const chunk = this.chunk(key, tf, id);
      mergeCandleRows(chunk.rows, group);
      chunk.dirty = true;
      series.c[id] = chunk.rows.length;
    }
    this.dropOld(key, tf, series, keepFrom);
    this.updateEnds(key, tf, series, fresh);
    const name = `${key}|${tf}`;
    this.versions.set(name, (this.versions.get(name) ?? 0) + 1);
    this.touch();
  }

  /** Whole chunks only, so that an update never rewrites the oldest file of a series. */
  private dropOld(key: InstrumentKey, tf: BaseTimeframe, series: ArchivedSeries, keepFrom: number): void {
    for (const id of chunkIds(series)) {
      if (getChunkPeriod(id).end > keepFrom) return;
      this.dropChunk(key, tf, series, id);
      // What is dropped here could be had again.
      delete series.full;
    }
  }

  private updateEnds(key: InstrumentKey, tf: BaseTimeframe, series: ArchivedSeries, added: readonly StoredRow[]): void {
    const oldest = chunkIds(series)[0];
    if (series.first == null || series.last == null || oldest !== series.fid) {
      this.readEnds(key, tf, series);
    } else {
      for (const [t] of added) {
        if (t < series.first) series.first = t;
        if (t > series.last) series.last = t;
      }
    }
    series.n = Object.values(series.c).reduce((sum, count) => sum + count, 0);
  }

  private readEnds(key: InstrumentKey, tf: BaseTimeframe, series: ArchivedSeries): void {
    const ids = chunkIds(series);
    const rowsOf = (id: ChunkId): readonly StoredRow[] => this.chunk(key, tf, id).rows;
    const oldest = ids.find((id) => rowsOf(id).length > 0);
    const newest = ids.toReversed().find((id) => rowsOf(id).length > 0);
    series.first = oldest ? (rowsOf(oldest)[0]?.[0] ?? null) : null;
    series.last = newest ? (rowsOf(newest).at(-1)?.[0] ?? null) : null;
    series.fid = ids[0] ?? null;
  }

  private write(chunk: Chunk): void {
    const name = getChunkFileName(chunk.key, chunk.tf, chunk.id);
    chunk.refused = this.files.available && !this.files.save(name, { v: 2, rows: chunk.rows });
    chunk.dirty = chunk.refused;
    if (chunk.refused) this.saveFailed = true;
  }

  /** It names nothing that isn't written, or the next start would take that for known. */
  private writeIndex(): void {
    if (!this.indexChanged || !this.files.available || this.changed().length > 0) return;
    this.saveFailed = !this.files.save(INDEX_FILE, this.open());
    this.indexChanged = this.saveFailed;
  }

  private changed(): Chunk[] {
    return [...this.chunks.values()].filter((chunk) => chunk.dirty);
  }

  /** Writes what changed: at once when asked or when it is little, else one chunk after the other. */
  flush(now = false): void {
    const changed = this.changed();
    if (now || !this.writing) for (const chunk of changed) delete chunk.refused;
    if (now || !this.files.available || changed.length <= WRITE_AT_ONCE) {
      this.stopWriting();
      for (const chunk of changed) this.write(chunk);
      this.writeIndex();
    } else if (!this.writing) {
      this.writeSoon();
    }
  }

  private writeSoon(): void {
    this.writing = setTimeout(() => this.writeNext(), WRITE_PAUSE);
  }

  /** The index comes last. */
  private writeNext(): void {
    const [chunk, ...more] = this.changed().filter(({ refused }) => !refused);
    if (chunk) this.write(chunk);
    if (more.length > 0) {
      this.writeSoon();
    } else {
      this.writing = null;
      this.writeIndex();
    }
  }

  private stopWriting(): void {
    if (this.writing) clearTimeout(this.writing);
    this.writing = null;
  }

  /** Forgets one series. */
  drop(key: InstrumentKey, tf: BaseTimeframe): void {
    for (const id of chunkIds(this.series(key, tf))) {
      this.chunks.delete(`${key}|${tf}|${id}`);
      if (this.files.available) this.files.remove(getChunkFileName(key, tf, id));
    }
    delete this.open().s[key]?.[tf];
    this.touch();
  }

  /** Forgets the instruments that nobody holds any more: those beside `kept` that no portfolio brought up to date lately. */
  dropUnused(kept: ReadonlySet<InstrumentKey>): void {
    const all = this.open().s;
    for (const [key, ofKey] of Object.entries(all)) {
      const syncs = Object.values(ofKey).map(({ sync = 0 }) => sync);
      if (kept.has(key) || !isOlderThan(Math.max(...syncs), UNUSED_MS)) continue;
      for (const tf of BASE) this.drop(key, tf);
      delete all[key];
    }
  }

  clear(): void {
    this.stopWriting();
    for (const key of Object.keys(this.open().s)) for (const tf of BASE) this.drop(key, tf);
    this.index = emptyIndex();
    this.chunks.clear();
    this.tails.clear();
    this.versions.clear();
    this.touch();
    this.writeIndex();
  }

  stats(): { instruments: number; candles: number; bytes: number; ts: number } {
    let instruments = 0;
    let candles = 0;
    const index = this.open();
    for (const ofKey of Object.values(index.s)) {
      const rows = BASE.reduce((sum, tf) => sum + (ofKey[tf]?.n ?? 0), 0);
      if (rows > 0) instruments++;
      candles += rows;
    }
    return { instruments, candles, bytes: candles * BYTES_PER_CANDLE, ts: index.ts };
  }
}

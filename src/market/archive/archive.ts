/**
 * Stores candles on the device. The archive consists of chunks, which contain the candles, and an index, which lists
 * the chunks. `CandleArchive` also decides when a chunk or the index is written.
 */
import { isOlderThan } from '../../foundation/time/age';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { groupRowsByChunk, getChunkFileName, getChunkPeriod, type ChunkId } from './chunks';
import { sliceRowsByTime, mergeCandleRows, parseVolume, type StoredCandleRow } from '../bars/candle-rows';
import { ARCHIVED_TIMEFRAMES, ARCHIVE_DURATIONS, type BaseTimeframe } from '../bars/timeframes';
import type { InstrumentKey, ShareSplit } from '../types';

/** Where the candle archive is stored. While `available` is false, the archive exists in memory only. */
export interface ArchiveStorage {
  readonly available: boolean;
  load(name: string): unknown;
  /** Returns false when the record could not be written. */
  save(name: string, record: unknown): boolean;
  remove(name: string): void;
}

/** The index entry of one instrument in one base timeframe. It is stored, so its properties keep their short names. */
export interface ArchivedSeries {
  /** The number of candles in each chunk, by the chunk's id. */
  c: Record<ChunkId, number>;
  n?: number;
  first?: number | null;
  last?: number | null;
  /**
   * The id of the oldest chunk at the time when `first` and `last` (the times of the first and last stored candle) were
   * determined. Both are determined again if this id is null, or if another chunk is the oldest now.
   */
  fid?: ChunkId | null;
  /**
   * When the newest candles were last downloaded. After a failed download, this is an earlier time that is chosen so
   * that the next attempt follows soon.
   */
  sync?: number;
  /**
   * Set if a version of the app that stores volumes has updated the series. Earlier versions stored candles without
   * volumes.
   */
  volumeV?: 1;
  err?: string | null;
  via?: string;
  /** The splits of a share, only in its daily series. Missing until they have been requested. */
  splits?: ShareSplit[];
  /** The gaps whose candles have already been requested. Each key is the time of the last candle before a gap. */
  tried?: Record<number, 1>;
  /** Whether the data source has no candles from before the oldest stored one. */
  full?: boolean;
  /** When candles from before the oldest stored one may be requested again. */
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
  rows: StoredCandleRow[];
  /** Whether the chunk has changes that aren't written yet. */
  dirty: boolean;
  /** Whether the last attempt to write the chunk failed, for example for lack of room on the device. */
  saveFailed?: boolean;
}

const INDEX_FILE = 'qz-cidx';
/**
 * The most chunks that are kept in memory, which take about 20 MB. The chunks used longest ago are removed first.
 * Chunks that can't be written stay in memory.
 */
const MAX_CHUNKS = 320;
/**
 * Up to this many changed chunks are written immediately. More are written one by one with short pauses, unless `flush`
 * is called with `now`.
 */
const WRITE_AT_ONCE = 3;
const WRITE_PAUSE = 40;
const BYTES_PER_CANDLE = 46;
const TAIL_SPAN: Readonly<Record<BaseTimeframe, number>> = { '1m': 2.2 * DAY, '1h': 30 * DAY, '1D': 6 * 365 * DAY };
const TAIL_TTL = 30 * MINUTE;
/**
 * The candles of an instrument that the open portfolio doesn't need are deleted this long after their last update.
 * Until then another portfolio on this device may still need them.
 */
const UNUSED_MS = 30 * DAY;

function createEmptyIndex(): Index {
  return { v: 2, s: {}, ts: 0 };
}

function listChunkIds(series: ArchivedSeries): ChunkId[] {
  return Object.keys(series.c).toSorted();
}

export class CandleArchive {
  private index: Index | null = null;
  private indexChanged = false;
  /** The loaded chunks, the one used longest ago first. */
  private chunks = new Map<string, Chunk>();
  private versions = new Map<string, number>();
  private tails = new Map<string, { rows: StoredCandleRow[]; version: number; at: number }>();
  private writing: ReturnType<typeof setTimeout> | null = null;
  /**
   * The series whose entries in the archive's index have been compared with the newest stored candles since the app
   * started. An entry may list candles that were never written, for example because the app was killed.
   */
  private readonly checkedSeries = new WeakSet<ArchivedSeries>();
  /** Whether a part of the archive could not be written, for example for lack of room on the device. */
  saveFailed = false;

  constructor(private readonly storage: ArchiveStorage) {}

  /** Reads the index at the first call. A missing index, or one in another format, counts as empty. */
  private loadIndex(): Index {
    if (!this.index) {
      const stored = this.storage.available ? (this.storage.load(INDEX_FILE) as Partial<Index> | null) : null;
      this.index = stored?.v === 2 && stored.s ? { v: 2, s: stored.s, ts: stored.ts ?? 0 } : createEmptyIndex();
    }
    return this.index;
  }

  getSeries(key: InstrumentKey, tf: BaseTimeframe): ArchivedSeries {
    const seriesByTimeframe = (this.loadIndex().s[key] ??= {});
    return (seriesByTimeframe[tf] ??= { c: {} });
  }

  /**
   * Returns the index entry of a series after comparing it with the newest chunk. The index may list candles that were
   * never written, for example because the app was killed. Without this check these candles would never be requested
   * again.
   */
  getCheckedSeries(key: InstrumentKey, tf: BaseTimeframe): ArchivedSeries {
    const series = this.getSeries(key, tf);
    const newest = listChunkIds(series).at(-1);
    if (newest) this.getChunk(key, tf, newest);
    if (newest && series.fid == null) this.readFirstAndLast(key, tf, series);
    return series;
  }

  /**
   * Returns the moment up to which closing prices are final. A candle that ended later may have been downloaded before
   * its end, with a price that has changed since.
   */
  getSettledTime(key: InstrumentKey, tf: BaseTimeframe): number {
    const series = this.getSeries(key, tf);
    if (!this.checkedSeries.has(series)) {
      for (const id of listChunkIds(series).slice(-2)) this.getChunk(key, tf, id);
      this.getCheckedSeries(key, tf);
      this.checkedSeries.add(series);
    }
    const { last, sync = 0, err } = series;
    // After a failure `sync` only determines the time of the next attempt, so it doesn't count here.
    return Math.max(last ?? 0, err ? 0 : sync);
  }

  /** Makes the next flush write the index. Must be called after an entry was changed. */
  markIndexChanged(): void {
    this.indexChanged = true;
  }

  setLastSyncTime(at: number): void {
    this.loadIndex().ts = at;
    this.markIndexChanged();
  }

  private getChunk(key: InstrumentKey, tf: BaseTimeframe, id: ChunkId): Chunk {
    const name = `${key}|${tf}|${id}`;
    let chunk = this.chunks.get(name);
    if (chunk) this.chunks.delete(name);
    else chunk = this.readChunk(key, tf, id);
    if (this.storage.available) this.makeRoomForChunk();
    this.chunks.set(name, chunk);
    return chunk;
  }

  private readChunk(key: InstrumentKey, tf: BaseTimeframe, id: ChunkId): Chunk {
    const stored = this.storage.available
      ? (this.storage.load(getChunkFileName(key, tf, id)) as { rows?: unknown } | null)
      : null;
    const rows = Array.isArray(stored?.rows) ? (stored.rows as StoredCandleRow[]) : [];
    const series = this.getSeries(key, tf);
    const expectedRows = series.c[id] ?? 0;
    if (id in series.c && expectedRows !== rows.length) {
      series.c[id] = rows.length;
      series.fid = null;
      if (rows.length < expectedRows) this.dropChunksAfterGap(key, tf, series, id);
      this.markIndexChanged();
    }
    return { key, tf, id, rows, dirty: false };
  }

  /**
   * Deletes the chunks after a chunk whose last rows were never written. The next update continues at the new end of
   * the series, so the missing rows and the deleted chunks are downloaded again.
   */
  private dropChunksAfterGap(key: InstrumentKey, tf: BaseTimeframe, series: ArchivedSeries, gapChunkId: ChunkId): void {
    delete series.sync;
    for (const id of listChunkIds(series)) if (id > gapChunkId) this.dropChunk(key, tf, series, id);
  }

  private dropChunk(key: InstrumentKey, tf: BaseTimeframe, series: ArchivedSeries, id: ChunkId): void {
    delete series.c[id];
    this.chunks.delete(`${key}|${tf}|${id}`);
    if (this.storage.available) this.storage.remove(getChunkFileName(key, tf, id));
  }

  /**
   * Makes room in memory for one more chunk. A chunk that could not be written stays in memory, because it exists
   * nowhere else.
   */
  private makeRoomForChunk(): void {
    for (const [name, chunk] of this.chunks) {
      if (this.chunks.size < MAX_CHUNKS) return;
      if (chunk.dirty && !chunk.saveFailed) this.writeChunk(chunk);
      if (!chunk.dirty) this.chunks.delete(name);
    }
  }

  /**
   * Returns the stored candles that begin at `from` or later, but before `to`. Callers must not change them, because
   * they are the archive's own objects.
   */
  getRows(key: InstrumentKey, tf: BaseTimeframe, from = 0, to = Infinity): StoredCandleRow[] {
    const rows: StoredCandleRow[] = [];
    for (const id of listChunkIds(this.getSeries(key, tf))) {
      const period = getChunkPeriod(id);
      if (period.end <= from || period.start >= to) continue;
      for (const row of sliceRowsByTime(this.getChunk(key, tf, id).rows, from, to)) rows.push(row);
    }
    return rows;
  }

  /** Returns the newest rows, as many as the table of price changes needs. */
  getNewestRows(key: InstrumentKey, tf: BaseTimeframe): readonly StoredCandleRow[] {
    const name = `${key}|${tf}`;
    const version = this.versions.get(name) ?? 0;
    const now = Date.now();
    const cachedTail = this.tails.get(name);
    if (cachedTail && cachedTail.version === version && !isOlderThan(cachedTail.at, TAIL_TTL)) return cachedTail.rows;
    const rows = this.getRows(key, tf, now - TAIL_SPAN[tf]);
    this.tails.set(name, { rows, version, at: now });
    return rows;
  }

  mergeRows(key: InstrumentKey, tf: BaseTimeframe, rows: readonly StoredCandleRow[]): void {
    const keepFrom = Date.now() - ARCHIVE_DURATIONS[tf];
    const series = this.getSeries(key, tf);
    const fresh = rows
      .filter((row) => row[0] >= keepFrom)
      .map((row): StoredCandleRow => [row[0], row[1], row[2], row[3], row[4], parseVolume(row[5])]);
    for (const [id, group] of groupRowsByChunk(fresh, tf)) {
      const chunk = this.getChunk(key, tf, id);
      mergeCandleRows(chunk.rows, group);
      chunk.dirty = true;
      series.c[id] = chunk.rows.length;
    }
    this.dropOldChunks(key, tf, series, keepFrom);
    this.updateFirstAndLast(key, tf, series, fresh);
    const name = `${key}|${tf}`;
    this.versions.set(name, (this.versions.get(name) ?? 0) + 1);
    this.markIndexChanged();
  }

  /**
   * Deletes the chunks that contain only candles from before `keepFrom`. Single rows aren't deleted, because every
   * update would then have to write the oldest file again.
   */
  private dropOldChunks(key: InstrumentKey, tf: BaseTimeframe, series: ArchivedSeries, keepFrom: number): void {
    for (const id of listChunkIds(series)) {
      if (getChunkPeriod(id).end > keepFrom) return;
      this.dropChunk(key, tf, series, id);
      // `full` means that the source has no older candles. That is no longer true, because it may still have those that
      // are deleted here.
      delete series.full;
    }
  }

  private updateFirstAndLast(
    key: InstrumentKey,
    tf: BaseTimeframe,
    series: ArchivedSeries,
    added: readonly StoredCandleRow[],
  ): void {
    const oldest = listChunkIds(series)[0];
    if (series.first == null || series.last == null || oldest !== series.fid) {
      this.readFirstAndLast(key, tf, series);
    } else {
      for (const [t] of added) {
        if (t < series.first) series.first = t;
        if (t > series.last) series.last = t;
      }
    }
    series.n = Object.values(series.c).reduce((sum, count) => sum + count, 0);
  }

  private readFirstAndLast(key: InstrumentKey, tf: BaseTimeframe, series: ArchivedSeries): void {
    const ids = listChunkIds(series);
    const rowsOf = (id: ChunkId): readonly StoredCandleRow[] => this.getChunk(key, tf, id).rows;
    const oldest = ids.find((id) => rowsOf(id).length > 0);
    const newest = ids.toReversed().find((id) => rowsOf(id).length > 0);
    series.first = oldest ? (rowsOf(oldest)[0]?.[0] ?? null) : null;
    series.last = newest ? (rowsOf(newest).at(-1)?.[0] ?? null) : null;
    series.fid = ids[0] ?? null;
  }

  private writeChunk(chunk: Chunk): void {
    const name = getChunkFileName(chunk.key, chunk.tf, chunk.id);
    chunk.saveFailed = this.storage.available && !this.storage.save(name, { v: 2, rows: chunk.rows });
    chunk.dirty = chunk.saveFailed;
    if (chunk.saveFailed) this.saveFailed = true;
  }

  /**
   * Writes the index, but only when no chunk has unsaved changes. Otherwise the index would list rows that don't exist
   * on the device.
   */
  private writeIndex(): void {
    if (!this.indexChanged || !this.storage.available || this.listChangedChunks().length > 0) return;
    this.saveFailed = !this.storage.save(INDEX_FILE, this.loadIndex());
    this.indexChanged = this.saveFailed;
  }

  private listChangedChunks(): Chunk[] {
    return [...this.chunks.values()].filter((chunk) => chunk.dirty);
  }

  /**
   * Writes the changed chunks and then the index. Many chunks are written one after the other with short pauses, unless
   * `now` is set.
   */
  flush(now = false): void {
    const changed = this.listChangedChunks();
    if (now || !this.writing) for (const chunk of changed) delete chunk.saveFailed;
    if (now || !this.storage.available || changed.length <= WRITE_AT_ONCE) {
      this.stopWriting();
      for (const chunk of changed) this.writeChunk(chunk);
      this.writeIndex();
    } else if (!this.writing) {
      this.scheduleNextWrite();
    }
  }

  private scheduleNextWrite(): void {
    this.writing = setTimeout(() => this.writeNextChunk(), WRITE_PAUSE);
  }

  /**
   * Writes the next changed chunk of candles. Chunks whose last write failed are skipped. If more chunks are left,
   * schedules the next write, otherwise calls `writeIndex`.
   */
  private writeNextChunk(): void {
    const [chunk, ...more] = this.listChangedChunks().filter(({ saveFailed: refused }) => !refused);
    if (chunk) this.writeChunk(chunk);
    if (more.length > 0) {
      this.scheduleNextWrite();
    } else {
      this.writing = null;
      this.writeIndex();
    }
  }

  private stopWriting(): void {
    if (this.writing) clearTimeout(this.writing);
    this.writing = null;
  }

  dropSeries(key: InstrumentKey, tf: BaseTimeframe): void {
    for (const id of listChunkIds(this.getSeries(key, tf))) {
      this.chunks.delete(`${key}|${tf}|${id}`);
      if (this.storage.available) this.storage.remove(getChunkFileName(key, tf, id));
    }
    delete this.loadIndex().s[key]?.[tf];
    this.markIndexChanged();
  }

  /**
   * Deletes the candles of the instruments that aren't in `keysInUse` and that no portfolio on this device has updated
   * for 30 days.
   */
  dropUnusedInstruments(keysInUse: ReadonlySet<InstrumentKey>): void {
    const all = this.loadIndex().s;
    for (const [key, seriesByTimeframe] of Object.entries(all)) {
      const syncs = Object.values(seriesByTimeframe).map(({ sync = 0 }) => sync);
      if (keysInUse.has(key) || !isOlderThan(Math.max(...syncs), UNUSED_MS)) continue;
      for (const tf of ARCHIVED_TIMEFRAMES) this.dropSeries(key, tf);
      delete all[key];
    }
  }

  clear(): void {
    this.stopWriting();
    for (const key of Object.keys(this.loadIndex().s)) for (const tf of ARCHIVED_TIMEFRAMES) this.dropSeries(key, tf);
    this.index = createEmptyIndex();
    this.chunks.clear();
    this.tails.clear();
    this.versions.clear();
    this.markIndexChanged();
    this.writeIndex();
  }

  getStats(): { instruments: number; candles: number; bytes: number; ts: number } {
    let instruments = 0;
    let candles = 0;
    const index = this.loadIndex();
    for (const seriesByTimeframe of Object.values(index.s)) {
      const rows = ARCHIVED_TIMEFRAMES.reduce((sum, tf) => sum + (seriesByTimeframe[tf]?.n ?? 0), 0);
      if (rows > 0) instruments++;
      candles += rows;
    }
    return { instruments, candles, bytes: candles * BYTES_PER_CANDLE, ts: index.ts };
  }
}

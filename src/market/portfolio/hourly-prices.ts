/**
 * Stores the one-hour candles of every coin that the portfolio has ever held. In time zones where midnight isn't at a
 * full UTC hour, the hour that contains midnight is stored as two rows, one for each day. Hours that are too old for
 * this are stored as one row (see `split-midnight-hours.ts`).
 */
import type { Day } from '../../diary/types';
import { areArraysShallowEqual } from '../../foundation/lists';
import { isOlderThan } from '../../foundation/time/age';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { arrayOrEmpty } from '../../foundation/type-guards';
import { groupRowsByChunk, type ChunkId, getChunkPeriod, convertInstrumentKeyToFileName } from '../archive/chunks';
import { sliceRowsByTime, findFirstRowIndexFrom, mergeCandleRows } from '../bars/candle-rows';
import type { MarketKey } from '../types';
import { getEndOfDay, getStartOfDay } from '../../foundation/time/days';
import { shouldSplitHourAtMidnight } from './split-midnight-hours';

export type OhlcRow = [t: number, o: number, h: number, l: number, c: number];

/**
 * Lists the years for which prices of each market are stored, and what is still missing or unconfirmed. The prices of
 * each year are in a record of their own.
 */
interface StoredIndex {
  v: 2;
  years: Record<MarketKey, ChunkId[]>;
  /**
   * When the gaps of each market were last requested. The key of a gap is the hour before it. Earlier versions stored 1
   * for a gap that needn't be requested again.
   */
  tried: Record<MarketKey, Record<number, number>>;
  /**
   * For each market: the hours whose prices were reported by only a single exchange, so that they aren't confirmed yet.
   * Markets without such hours are missing.
   */
  alone?: Record<MarketKey, SingleExchangeHours>;
}

interface SingleExchangeHours {
  /** The first hour for which only one exchange has reported a price. All later hours count as unconfirmed, too. */
  from: number;
  /** When the app first received hourly prices that only a single exchange had reported. */
  at: number;
  /**
   * When the app last received hours that only a single exchange had reported. Once this is at least `GAP_RETRY_PERIOD`
   * after `at`, the app stops requesting these hours again, and this time is no longer updated.
   */
  asked: number;
}

/** The format of earlier versions, with all prices in one record. */
interface OldFile {
  v: 1;
  rows: Record<MarketKey, OhlcRow[]>;
  tried?: StoredIndex['tried'];
}

export interface HourlyPriceStorage {
  load(name: string): unknown;
  save(name: string, record: unknown): void;
  remove(name: string): void;
}

const FILE = 'qz-mkt-1h';
/**
 * For how long hours are requested again if their prices are missing or come from a single exchange only. Other
 * exchanges may still report these prices during this time.
 */
export const GAP_RETRY_PERIOD = 3 * DAY;
/**
 * The shortest time between two requests for the same hours, if their prices are missing or come from a single exchange
 * only.
 */
export const GAP_RETRY_INTERVAL = 10 * MINUTE;
const WRITE_AFTER = 1500;
/** Writing pauses after this time, so that years of prices don't block the page. */
const MAX_WRITE_MS = 10;
const WRITE_PAUSE = 40;

function createTable<Value>(from?: Record<string, Value>): Record<string, Value> {
  return Object.assign(Object.create(null) as Record<string, Value>, from);
}

const getYearFileName = (key: MarketKey, year: ChunkId): string =>
  `${FILE}-${convertInstrumentKeyToFileName(key)}-${year}`;

function isSameRow(a: OhlcRow | undefined, b: OhlcRow): boolean {
  return a !== undefined && areArraysShallowEqual(a, b);
}

export class HourlyPrices {
  private index: StoredIndex | null = null;
  /** The hourly prices of each market. They are loaded from storage when they are first needed. */
  private rowsByMarket = new Map<MarketKey, OhlcRow[]>();
  /** How many hours of each market are stored as two rows, because a local midnight divides them. */
  private splitHourCounts = new Map<MarketKey, number>();
  /** Years with unsaved changes of completed hours. The current hour alone causes no writing. */
  private changedYears = new Map<string, [key: MarketKey, year: ChunkId]>();
  private indexChanged = false;
  private writing: ReturnType<typeof setTimeout> | null = null;
  /** Increases when completed hours change or all prices are deleted. */
  revision = 0;

  constructor(private readonly storage: HourlyPriceStorage) {}

  private loadIndex(): StoredIndex {
    if (this.index) return this.index;
    const stored = this.storage.load(FILE) as Partial<StoredIndex> | Partial<OldFile> | null;
    this.index = { v: 2, years: createTable(), tried: createTable(stored?.tried) };
    if (stored?.v === 2) this.index.alone = createTable(stored.alone);
    if (stored?.v === 2) this.index.years = createTable(stored.years);
    else if (stored?.v === 1) {
      for (const [key, rows] of Object.entries(stored.rows ?? {})) {
        this.rowsByMarket.set(key, rows);
        for (const year of groupRowsByChunk(rows, '1D').keys()) this.markYearChanged(key, year);
      }
    }
    return this.index;
  }

  private markYearChanged(key: MarketKey, year: ChunkId): void {
    this.changedYears.set(`${key}|${year}`, [key, year]);
    const years = (this.loadIndex().years[key] ??= []);
    if (years.includes(year)) return;
    years.push(year);
    years.sort();
    this.indexChanged = true;
  }

  private loadRows(key: MarketKey): OhlcRow[] {
    const { years } = this.loadIndex();
    let rows = this.rowsByMarket.get(key);
    if (!rows) {
      rows = (years[key] ?? []).flatMap(
        (year) => arrayOrEmpty(this.storage.load(getYearFileName(key, year))) as OhlcRow[],
      );
      this.rowsByMarket.set(key, rows);
    }
    return rows;
  }

  getRows(key: MarketKey): readonly OhlcRow[] {
    return this.loadRows(key);
  }

  /**
   * Whether the app no longer requests the prices that are missing after the hour `before`. This is so once a request
   * has failed to find them at least `GAP_RETRY_PERIOD` after that hour.
   */
  isGapFinal(key: MarketKey, before: number): boolean {
    const asked = this.loadIndex().tried[key]?.[before];
    return asked === 1 || (asked ?? 0) - before >= GAP_RETRY_PERIOD;
  }

  /**
   * Whether the prices that are missing after the hour `before` may be requested again now. A new request may find
   * them, because a source that returned only a part may have the rest later.
   */
  canRetryGap(key: MarketKey, before: number): boolean {
    return !this.isGapFinal(key, before) && isOlderThan(this.loadIndex().tried[key]?.[before], GAP_RETRY_INTERVAL);
  }

  recordGapRetry(key: MarketKey, before: number): void {
    (this.loadIndex().tried[key] ??= {})[before] = Date.now();
    this.indexChanged = true;
  }

  /**
   * Returns the first hour that only a single exchange has reported and that others may still correct. Null when there
   * is none, or when the others haven't reported it for a long time.
   */
  getRecheckStart(key: MarketKey): number | null {
    const alone = this.loadIndex().alone?.[key];
    return alone && alone.asked - alone.at < GAP_RETRY_PERIOD ? alone.from : null;
  }

  isFromSingleExchange(key: MarketKey, hour: number): boolean {
    return hour >= (this.loadIndex().alone?.[key]?.from ?? Infinity);
  }

  /**
   * Records since which hour only a single exchange has reported a market's prices, because other exchanges may still
   * correct them. `from` is the first hour that was checked. `first` is the first hour with a single exchange, or
   * undefined if there is none.
   */
  recordSingleExchangeHours(key: MarketKey, from: number, first: number | undefined): void {
    const all = (this.loadIndex().alone ??= createTable());
    const known = all[key];
    const isOver = known !== undefined && this.getRecheckStart(key) === null;
    const asked = Date.now();
    if (first === undefined) {
      // Other exchanges report the market again, so the record is deleted. If only a single exchange reports later
      // hours, a new record begins.
      if (!known || (from > known.from && !isOver)) return;
      delete all[key];
    } else {
      // If other exchanges haven't reported the market for a long time, the coin counts as listed by a single exchange
      // only. The record then needn't be updated every minute.
      if (isOver) return;
      all[key] = { from: Math.min(first, known?.from ?? first), at: known?.at ?? asked, asked };
    }
    this.indexChanged = true;
  }

  mergeRows(key: MarketKey, fresh: readonly OhlcRow[]): void {
    if (fresh.length === 0) return;
    const stored = this.loadRows(key);
    const newest = fresh.at(-1)?.[0] ?? 0;
    const hasEnded = (row: OhlcRow): boolean => row[0] < newest || row[0] + HOUR <= Date.now();
    const changed = fresh.filter((row) => hasEnded(row) && !this.hasRow(stored, row));
    const isNewPart = (row: OhlcRow): boolean =>
      row[0] % HOUR > 0 && stored[findFirstRowIndexFrom(stored, row[0])]?.[0] !== row[0];
    if (fresh.some(isNewPart)) this.splitHourCounts.delete(key);
    mergeCandleRows(stored, fresh);
    if (changed.length === 0) return;
    for (const year of groupRowsByChunk(changed, '1D').keys()) this.markYearChanged(key, year);
    this.revision += 1;
  }

  private hasRow(stored: readonly OhlcRow[], row: OhlcRow): boolean {
    // Rows that are later than all stored ones needn't be searched for. A market's first response has years of such
    // rows.
    return row[0] <= (stored.at(-1)?.[0] ?? -Infinity) && isSameRow(stored[findFirstRowIndexFrom(stored, row[0])], row);
  }

  /** Whether no hour is missing between the first and the last stored hour of a market. */
  hasNoGaps(key: MarketKey): boolean {
    const rows = this.getRows(key);
    const parts = this.splitHourCounts.get(key) ?? rows.filter((row) => row[0] % HOUR > 0).length;
    this.splitHourCounts.set(key, parts);
    return rows.length - parts > ((rows.at(-1)?.[0] ?? 0) - (rows[0]?.[0] ?? 0)) / HOUR;
  }

  /**
   * Returns the closing price of the day's last stored hour. Null if no hour of the day is stored, or if the last
   * stored hour hasn't ended yet.
   */
  getDayClose(key: MarketKey, day: Day): number | null {
    const rows = this.getRows(key);
    const row = rows[findFirstRowIndexFrom(rows, getEndOfDay(day)) - 1];
    return row && row[0] >= getStartOfDay(day) && this.getDayCloseTime(key, day) <= Date.now() + 1 ? row[4] : null;
  }

  /**
   * Returns when the day's last stored hour ends, but at the latest the end of the day. This is the time of the day's
   * closing price. If no hour of the day is stored, returns the end of the last stored hour before this day, or a time
   * in 1970 if there is none.
   */
  getDayCloseTime(key: MarketKey, day: Day): number {
    const rows = this.getRows(key);
    const end = getEndOfDay(day);
    return Math.min((rows[findFirstRowIndexFrom(rows, end) - 1]?.[0] ?? 0) + HOUR, end);
  }

  /**
   * Returns the last known price at the end of a day, which may come from an earlier day. Before the first stored hour,
   * returns the first stored price. Null if no price is stored.
   */
  getLastPriceOfDay(key: MarketKey, day: Day): number | null {
    const rows = this.getRows(key);
    return rows[findFirstRowIndexFrom(rows, getEndOfDay(day)) - 1]?.[4] ?? rows[0]?.[1] ?? null;
  }

  /**
   * Whether the stored closing price of a day is final. This is never the case before a later hour is stored, or if no
   * hour of the day is stored. If only the day's last hour is missing, the price becomes final when the app stops
   * requesting that hour. A price that only a single exchange has reported isn't final while other exchanges may still
   * correct it.
   */
  isDayCloseFinal(key: MarketKey, day: Day): boolean {
    const rows = this.getRows(key);
    const end = getEndOfDay(day);
    const next = findFirstRowIndexFrom(rows, end);
    const last = rows[next - 1]?.[0] ?? -Infinity;
    if (last >= (this.getRecheckStart(key) ?? Infinity)) return false;
    const isWhole = last + HOUR >= end && !this.isMidnightHourUndivided(key, end);
    return next < rows.length && last >= getStartOfDay(day) && (isWhole || this.isGapFinal(key, last));
  }

  /**
   * Whether an hour that should be split at the local midnight is still stored as one row. In India, for example,
   * midnight is at 18:30 UTC, in the middle of an hour. The hour may be undivided because it was downloaded in another
   * time zone.
   */
  isMidnightHourUndivided(key: MarketKey, midnight: number): boolean {
    if (!shouldSplitHourAtMidnight(midnight)) return false;
    const rows = this.getRows(key);
    const next = findFirstRowIndexFrom(rows, midnight);
    const [last, after] = [rows[next - 1]?.[0] ?? 0, rows[next]?.[0] ?? midnight];
    return last + HOUR > midnight && after > midnight;
  }

  /** Writes the changes after a short delay, if there are any. */
  scheduleWrite(): void {
    if (this.changedYears.size === 0 && !this.indexChanged) return;
    this.stopWriting();
    this.writing = setTimeout(() => this.writeChanges(MAX_WRITE_MS), WRITE_AFTER);
  }

  flush(): void {
    this.writeChanges(Infinity);
  }

  private writeChanges(ms: number): void {
    this.stopWriting();
    const began = performance.now();
    for (const [name, [key, year]] of this.changedYears) {
      const { start, end } = getChunkPeriod(year);
      this.storage.save(getYearFileName(key, year), sliceRowsByTime(this.loadRows(key), start, end));
      this.changedYears.delete(name);
      if (performance.now() - began < ms) continue;
      this.writing = setTimeout(() => this.writeChanges(ms), WRITE_PAUSE);
      return;
    }
    if (this.indexChanged) this.storage.save(FILE, this.loadIndex());
    this.indexChanged = false;
  }

  clear(): void {
    this.stopWriting();
    for (const [key, years] of Object.entries(this.loadIndex().years))
      for (const year of years) this.storage.remove(getYearFileName(key, year));
    this.storage.remove(FILE);
    this.index = { v: 2, years: createTable(), tried: createTable() };
    this.rowsByMarket.clear();
    this.splitHourCounts.clear();
    this.changedYears.clear();
    this.indexChanged = false;
    this.revision += 1;
  }

  private stopWriting(): void {
    if (this.writing) clearTimeout(this.writing);
    this.writing = null;
  }
}

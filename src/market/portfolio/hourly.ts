/** One-hour candles of every market that the portfolio has held, kept on the device. */
import type { Day } from '../../diary/types';
import { HOUR } from '../../foundation/time/durations';
import { firstAt, mergeInto } from '../bars/rows';
import type { MarketKey } from '../types';
import { dayEndMs, dayStartMs } from '../../foundation/time/days';

export type HourRow = [t: number, o: number, h: number, l: number, c: number];

interface HourlyFile {
  v: 1;
  rows: Record<MarketKey, HourRow[]>;
  /** Holes asked for already, by the hour before them. */
  tried?: Record<MarketKey, Record<number, 1>>;
}

export interface HourlyStorage {
  load(): unknown;
  save(file: unknown): void;
  remove(): void;
}

const WRITE_AFTER = 1500;

function table<Value>(from?: Record<string, Value>): Record<string, Value> {
  return Object.assign(Object.create(null) as Record<string, Value>, from);
}

function empty(): HourlyFile {
  return { v: 1, rows: table() };
}

function same(a: HourRow | undefined, b: HourRow): boolean {
  return a !== undefined && a.every((value, index) => value === b[index]);
}

export class HourlyPrices {
  private file: HourlyFile | null = null;
  /** Ended hours changed since the last write; for the running one alone the file isn't written. */
  private dirty = false;
  private writing: ReturnType<typeof setTimeout> | null = null;
  /** One more with every change of ended hours. */
  revision = 0;

  constructor(private readonly storage: HourlyStorage) {}

  private open(): HourlyFile {
    if (!this.file) {
      const stored = this.storage.load() as Partial<HourlyFile> | null;
      this.file = empty();
      if (stored?.v === 1) {
        this.file.rows = table(stored.rows);
        if (stored.tried) this.file.tried = table(stored.tried);
      }
    }
    return this.file;
  }

  rows(key: MarketKey): readonly HourRow[] {
    return this.open().rows[key] ?? [];
  }

  isTried(key: MarketKey, before: number): boolean {
    return this.open().tried?.[key]?.[before] === 1;
  }

  setTried(key: MarketKey, before: number): void {
    const tried = (this.open().tried ??= table());
    (tried[key] ??= {})[before] = 1;
    this.dirty = true;
  }

  /** Puts an answer into the market's hours; gives the ended hours that are new or different. */
  merge(key: MarketKey, fresh: readonly HourRow[]): number[] {
    if (fresh.length === 0) return [];
    const { rows } = this.open();
    const stored = (rows[key] ??= []);
    const lastEnded = Date.now() - HOUR;
    const changed = fresh.filter((row) => row[0] <= lastEnded && !this.holds(stored, row)).map(([t]) => t);
    mergeInto(stored, fresh);
    if (changed.length > 0) {
      this.dirty = true;
      this.revision += 1;
    }
    return changed;
  }

  private holds(stored: readonly HourRow[], row: HourRow): boolean {
    // A market's first answer holds years of hours, none of them known.
    return row[0] <= (stored.at(-1)?.[0] ?? -Infinity) && same(stored[firstAt(stored, row[0])], row);
  }

  /** The close of the day's last stored hour, once that hour has ended. */
  dayClose(key: MarketKey, day: Day): number | null {
    const rows = this.rows(key);
    const row = rows[firstAt(rows, dayEndMs(day)) - 1];
    return row && row[0] >= dayStartMs(day) && row[0] + HOUR <= Date.now() + 1 ? row[4] : null;
  }

  /** Whether a later hour has come: then the day's own are as they stay. */
  hasDay(key: MarketKey, day: Day): boolean {
    return (this.rows(key).at(-1)?.[0] ?? -Infinity) >= dayEndMs(day);
  }

  /** Writes a little later when there is something to write: the file holds years of hours. */
  write(): void {
    if (!this.dirty) return;
    if (this.writing) clearTimeout(this.writing);
    this.writing = setTimeout(() => this.flush(), WRITE_AFTER);
  }

  flush(): void {
    this.stopWriting();
    if (!this.dirty) return;
    this.storage.save(this.open());
    this.dirty = false;
  }

  clear(): void {
    this.stopWriting();
    this.file = empty();
    this.dirty = false;
    this.revision += 1;
    this.storage.remove();
  }

  private stopWriting(): void {
    if (this.writing) clearTimeout(this.writing);
    this.writing = null;
  }
}

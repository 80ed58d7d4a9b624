import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { CandleArchive } from './archive';
import { ARCHIVE_DURATIONS, type BaseTimeframe } from '../bars/timeframes';
import type { CandleRow } from '../types';

const KEY = 'aggregate:BTCUSDT';
const now = Date.parse('2024-03-05T10:30Z');
const at = (text: string): number => Date.parse(`${text}Z`);

/**
 * Simulates the files of a device. After `room` further writes each write fails, as if the disk were full or the app
 * had been killed.
 */
class Disk {
  readonly available = true;
  readonly files = new Map<string, string>();
  writes: string[] = [];
  /** The number of writes that still succeed. */
  room = Infinity;

  load(name: string): unknown {
    return JSON.parse(this.files.get(name) ?? 'null');
  }
  save(name: string, record: unknown): boolean {
    if (this.room-- <= 0) return false;
    this.writes.push(name);
    this.files.set(name, JSON.stringify(record));
    return true;
  }
  remove(name: string): void {
    this.files.delete(name);
  }
}

function rows(from: number, count: number, step = MINUTE, price = 1): CandleRow[] {
  return Array.from({ length: count }, (_, i) => [from + i * step, price, price, price, price, 1]);
}

const times = (list: readonly (readonly [number, ...unknown[]])[]): string[] =>
  list.map(([t]) => new Date(t).toISOString().slice(5, 16));

beforeEach(() => {
  vi.useFakeTimers();
  vi.setSystemTime(now);
});
afterEach(() => {
  vi.useRealTimers();
});

describe('storing candles', () => {
  it('candles are split into a file for each day, and a new archive reads them back', () => {
    const disk = new Disk();
    const archive = new CandleArchive(disk);
    archive.mergeRows(KEY, '1m', rows(at('2024-03-04T23:58'), 4));
    archive.mergeRows(KEY, '1m', [[at('2024-03-05T00:00'), 2, 2, 2, 2, '' as unknown as null]]);
    archive.flush();
    expect(disk.writes).toEqual([
      'qz-c-aggregate_BTCUSDT-1m-20240304',
      'qz-c-aggregate_BTCUSDT-1m-20240305',
      'qz-cidx',
    ]);

    const again = new CandleArchive(disk);
    expect(times(again.getRows(KEY, '1m'))).toEqual(['03-04T23:58', '03-04T23:59', '03-05T00:00', '03-05T00:01']);
    expect(again.getRows(KEY, '1m', at('2024-03-05T00:00'), at('2024-03-05T00:01'))).toEqual([
      [at('2024-03-05T00:00'), 2, 2, 2, 2, null],
    ]);
    expect(again.getSeries(KEY, '1m')).toMatchObject({
      n: 4,
      first: at('2024-03-04T23:58'),
      last: at('2024-03-05T00:01'),
    });
    expect(again.getStats()).toMatchObject({ instruments: 1, candles: 4 });
  });

  it('files whose candles are all older than the retention period are deleted', () => {
    const disk = new Disk();
    const archive = new CandleArchive(disk);
    const oldest = now - ARCHIVE_DURATIONS['1m'];
    archive.mergeRows(KEY, '1m', [...rows(oldest - 1, 1), ...rows(oldest, 2)]);
    archive.flush();
    expect(archive.getSeries(KEY, '1m').first).toBe(oldest);

    archive.getSeries(KEY, '1m').full = true;
    vi.setSystemTime(at('2024-02-28T00:00') + ARCHIVE_DURATIONS['1m'] - 1);
    archive.mergeRows(KEY, '1m', rows(now, 1));
    expect(archive.getSeries(KEY, '1m').first).toBe(oldest);
    vi.setSystemTime(at('2024-02-28T00:00') + ARCHIVE_DURATIONS['1m'] + 5 * DAY);
    archive.mergeRows(KEY, '1m', rows(now + 4 * DAY, 1));
    expect(archive.getSeries(KEY, '1m')).toMatchObject({ first: now, n: 2 });
    expect(archive.getSeries(KEY, '1m').full).toBeUndefined();
    expect(disk.files.has('qz-c-aggregate_BTCUSDT-1m-20240227')).toBe(false);
  });

  it('many changed files are written one after another, and the index last', () => {
    const disk = new Disk();
    const archive = new CandleArchive(disk);
    archive.mergeRows(KEY, '1m', rows(now - 3 * DAY, 4, DAY));
    archive.flush();
    archive.flush();
    expect(disk.writes).toHaveLength(0);
    vi.advanceTimersByTime(120);
    expect(disk.writes).toHaveLength(3);
    // This file changes while others are being written, and must be written before the index that lists it.
    archive.mergeRows(KEY, '1m', rows(now - 3 * DAY + MINUTE, 1));
    vi.advanceTimersByTime(80);
    expect(disk.writes.slice(3)).toEqual([
      'qz-c-aggregate_BTCUSDT-1m-20240305',
      'qz-c-aggregate_BTCUSDT-1m-20240302',
      'qz-cidx',
    ]);
  });

  it('nothing is written on a device without storage, and the candles stay in memory', () => {
    const disk = Object.assign(new Disk(), { available: false });
    const archive = new CandleArchive(disk);
    archive.mergeRows(KEY, '1h', rows(now - 2 * HOUR, 2, HOUR));
    archive.flush(true);
    expect(disk.writes).toEqual([]);
    expect(archive.getRows(KEY, '1h')).toHaveLength(2);
  });

  it('candles that couldn’t be written to a full device stay in memory, and are written once there is room', () => {
    const disk = new Disk();
    const archive = new CandleArchive(disk);
    // There are more series than stay in memory after they are written.
    const keys = Array.from({ length: 400 }, (_, i) => `aggregate:C${i}USDT`);
    const store = (day: number): void => {
      for (const key of keys) archive.mergeRows(key, '1D', rows(day, 1, DAY));
      archive.flush();
      vi.runAllTimers();
    };
    const days = (of: CandleArchive): Set<number> => new Set(keys.map((key) => of.getRows(key, '1D').length));
    store(now - 3 * DAY);
    disk.room = 0;
    store(now - 2 * DAY);
    expect([days(archive), archive.saveFailed]).toEqual([new Set([2]), true]);
    expect(new CandleArchive(disk).getCheckedSeries(keys[0] ?? '', '1D').last).toBe(now - 3 * DAY);
    disk.room = Infinity;
    store(now - DAY);
    expect([days(archive), archive.saveFailed]).toEqual([new Set([3]), false]);
    expect(days(new CandleArchive(disk))).toEqual(new Set([3]));
  });

  it('an instrument’s candles are deleted a month after its last update, unless it is still held', () => {
    const disk = new Disk();
    const archive = new CandleArchive(disk);
    const [held, lately, sold] = [KEY, 'aggregate:ETHUSDT', 'aggregate:LUNAUSDT'];
    for (const [key, days] of Object.entries({ [held]: 31, [lately]: 29, [sold]: 31 })) {
      archive.mergeRows(key, '1D', rows(now - 2 * DAY, 2, DAY));
      archive.mergeRows(key, '1h', rows(now - 2 * HOUR, 2, HOUR));
      archive.getSeries(key, '1h').sync = now - days * DAY;
    }
    archive.flush(true);
    archive.dropUnusedInstruments(new Set([held]));
    archive.flush(true);
    expect([...disk.files.keys()].filter((name) => name.includes('LUNA'))).toEqual([]);
    const again = new CandleArchive(disk);
    expect(again.getStats().instruments).toBe(2);
    expect([held, lately].map((key) => again.getRows(key, '1D').length)).toEqual([2, 2]);
  });

  it('clearing the archive deletes all candles', () => {
    const disk = new Disk();
    const archive = new CandleArchive(disk);
    archive.mergeRows(KEY, '1D', rows(now - DAY, 1));
    archive.flush(true);
    archive.clear();
    expect([...disk.files.keys()]).toEqual(['qz-cidx']);
    expect(new CandleArchive(disk).getRows(KEY, '1D')).toEqual([]);
  });
});

describe('an archive whose app was killed between two writes', () => {
  const tf: BaseTimeframe = '1m';

  /**
   * Stores candles, and then further ones, of which only the first `writes` writes succeed. Returns the files and a new
   * archive that reads them.
   */
  function cutAfter(writes: number): { disk: Disk; archive: CandleArchive } {
    const disk = new Disk();
    const first = new CandleArchive(disk);
    first.mergeRows(KEY, tf, rows(at('2024-03-04T23:50'), 15));
    first.flush(true);
    disk.room = writes;
    first.mergeRows(KEY, tf, rows(at('2024-03-05T00:04'), 20));
    first.mergeRows(KEY, tf, rows(at('2024-03-03T12:00'), 5));
    first.flush(true);
    disk.room = Infinity;
    return { disk, archive: new CandleArchive(disk) };
  }

  it.each([0, 1, 2, 3])('all missing candles are restored by the next update after %i writes', (writes) => {
    const { archive } = cutAfter(writes);
    const { last } = archive.getCheckedSeries(KEY, tf);
    const stored = archive.getRows(KEY, tf);
    expect(stored.at(-1)?.[0]).toBe(last);
    // The next update begins at `last`, so nothing may be missing before it.
    archive.mergeRows(KEY, tf, rows(last ?? 0, (now - (last ?? 0)) / MINUTE));
    const today = archive.getRows(KEY, tf, at('2024-03-04T23:50'));
    expect(today).toHaveLength((now - at('2024-03-04T23:50')) / MINUTE);
    expect(archive.getSeries(KEY, tf).n).toBe(archive.getRows(KEY, tf).length);
  });

  it('days that a full device never stored, and all later ones, count as missing and are requested again', () => {
    const disk = new Disk();
    const archive = new CandleArchive(disk);
    archive.mergeRows(KEY, '1D', rows(at('2023-12-20T00:00'), 70, DAY));
    archive.getSeries(KEY, '1D').sync = now;
    archive.flush(true);
    expect(new CandleArchive(disk).getSettledTime(KEY, '1D')).toBe(now);
    disk.files.set(
      'qz-c-aggregate_BTCUSDT-1D-2023',
      JSON.stringify({ v: 2, rows: rows(at('2023-12-20T00:00'), 5, DAY) }),
    );
    const again = new CandleArchive(disk);
    expect(again.getSettledTime(KEY, '1D')).toBe(at('2023-12-24T00:00'));
    expect([again.getCheckedSeries(KEY, '1D').last, again.getRows(KEY, '1D').length]).toEqual([
      at('2023-12-24T00:00'),
      5,
    ]);
  });

  it('the last candle’s time is read from the files when the index lists rows that were never written', () => {
    const { disk, archive } = cutAfter(Infinity);
    const name = 'qz-c-aggregate_BTCUSDT-1m-20240305';
    archive.flush();
    disk.files.set(name, JSON.stringify({ v: 2, rows: rows(at('2024-03-05T00:00'), 2) }));
    expect(new CandleArchive(disk).getCheckedSeries(KEY, tf).last).toBe(at('2024-03-05T00:01'));
    disk.files.delete(name);
    expect(new CandleArchive(disk).getCheckedSeries(KEY, tf).last).toBe(at('2024-03-04T23:59'));
  });
});

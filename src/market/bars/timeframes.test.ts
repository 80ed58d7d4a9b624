/*
 * Pins down the time arithmetic of candles and the list operations built on it, using literal
 * dates and small tables of cases. Candle boundaries come first, because combining rows into
 * longer candles relies on them; merging of rows and the names and periods of archive files
 * follow. All times are UTC and every end is exclusive, so the end of one candle is the start of
 * the next.
 */
import { describe, expect, it } from 'vitest';
import { getChunkFileName, getChunkId, getChunkPeriod, convertInstrumentKeyToFileName } from '../archive/chunks';
import { aggregateCandles, mergeCandleRows, parseVolume } from './candle-rows';
import { getCandleStart, getCandleEnd } from './timeframes';
import type { CandleRow, Timeframe } from '../types';

/**
 * Without the "Z", a date with a time would be parsed in the machine's time zone, and the results
 * would differ between machines.
 */
const utc = (text: string): number => Date.parse(`${text}Z`);
const day = (text: string): number => utc(`${text}T00:00`);

describe('where candles begin and end', () => {
  // Weeks begin on Monday: 2024-03-03 is a Sunday and still belongs to the week of 26 February.
  // 1970 began on a Thursday, so its first week starts at a negative time. The Y4 candle starts in
  // 2020, so these blocks aren't counted from 1970.
  it.each<[Timeframe, string, string, string]>([
    ['5m', '2024-03-05T10:09:59', '2024-03-05T10:05', '2024-03-05T10:10'],
    ['4h', '2024-03-05T03:59:59', '2024-03-05T00:00', '2024-03-05T04:00'],
    ['1D', '2024-03-05T23:59:59', '2024-03-05T00:00', '2024-03-06T00:00'],
    ['1W', '2024-03-03T23:59:59', '2024-02-26T00:00', '2024-03-04T00:00'],
    ['1W', '2024-03-04T00:00', '2024-03-04T00:00', '2024-03-11T00:00'],
    ['1W', '1970-01-01T00:00', '1969-12-29T00:00', '1970-01-05T00:00'],
    ['M1', '2024-02-29T12:00', '2024-02-01T00:00', '2024-03-01T00:00'],
    ['M1', '2024-12-31T23:59:59', '2024-12-01T00:00', '2025-01-01T00:00'],
    ['M3', '2024-05-15T00:00', '2024-04-01T00:00', '2024-07-01T00:00'],
    ['M3', '2024-12-31T23:59:59', '2024-10-01T00:00', '2025-01-01T00:00'],
    ['Y1', '2024-12-31T23:59:59', '2024-01-01T00:00', '2025-01-01T00:00'],
    ['Y4', '2023-06-01T00:00', '2020-01-01T00:00', '2024-01-01T00:00'],
  ])('a candle of %s that contains %s', (tf, moment, start, end) => {
    expect(getCandleStart(utc(moment), tf)).toBe(utc(start));
    expect(getCandleEnd(utc(start), tf)).toBe(utc(end));
  });
});

describe('building longer candles', () => {
  it('rows are combined into candles with the right open, high, low, close and volume', () => {
    const rows: CandleRow[] = [
      [utc('2024-03-05T00:03'), 10, 12, 9, 11, 5],
      [utc('2024-03-05T00:04'), 11, 15, 8, 14, 2],
      [utc('2024-03-05T00:05'), 14, 14, 13, 13, 1],
      [utc('2024-03-05T00:06'), 13, 13, 12, 12, null],
      [utc('2024-03-05T00:07'), 12, 12, 12, 12, 4],
    ];
    // The row at 00:05 equals the end of the first candle, so it opens the second. The volumes 5 +
    // 2 give 7, while the null at 00:06 keeps the second volume null despite the later 4.
    expect(aggregateCandles(rows, '5m')).toEqual([
      { t: utc('2024-03-05T00:00'), o: 10, h: 15, l: 8, c: 14, v: 7 },
      { t: utc('2024-03-05T00:05'), o: 14, h: 14, l: 12, c: 12, v: null },
    ]);
  });

  it('candles of months and years follow the calendar', () => {
    // One row for each day of 2024 and 2025, each with volume 1, so a candle's volume is the
    // number of its days.
    const days = Array.from({ length: 366 + 365 }, (_, i): CandleRow => [
      day('2024-01-01') + i * 86_400_000,
      i,
      i,
      i,
      i,
      1,
    ]);
    expect(
      aggregateCandles(days, 'M1')
        .slice(0, 3)
        .map(({ t, v }) => [t, v]),
    ).toEqual([
      [day('2024-01-01'), 31],
      [day('2024-02-01'), 29],
      [day('2024-03-01'), 31],
    ]);
    expect(aggregateCandles(days, 'Y1').map(({ v }) => v)).toEqual([366, 365]);
  });

  // Number('') is 0, so an empty text needs its own check to stay unknown. A real 0 is kept.
  it.each([
    [undefined, null],
    ['', null],
    [-1, null],
    ['abc', null],
    [Infinity, null],
    [0, 0],
    ['12', 12],
  ])('the volume %j is read as %j', (from, to) => expect(parseVolume(from)).toBe(to));
});

const row = (t: number, mark: string): [number, string] => [t, mark];

describe('merging rows', () => {
  // In the mixed case, 5, 3, 2 are sorted first; the stored 4 is then put back between 3 and 5.
  it.each([
    ['appended', [1, 2], [3, 4], '1s 2s 3f 4f'],
    ['replacing what they overlap', [1, 2, 3, 5], [2, 3, 4], '1s 2f 3f 4f 5s'],
    ['before everything', [5, 6], [1, 2], '1f 2f 5s 6s'],
    ['in any order', [1, 4], [5, 3, 2], '1s 2f 3f 4s 5f'],
    ['into nothing', [], [2, 1], '1f 2f'],
  ])('new rows are merged: %s', (_, stored, fresh, result) => {
    const list = stored.map((t) => row(t, 's'));
    mergeCandleRows(
      list,
      fresh.map((t) => row(t, 'f')),
    );
    expect(list.map((one) => one.join('')).join(' ')).toBe(result);
  });

  it('the last of several new rows with the same time is kept', () => {
    const list = [row(1, 's'), row(2, 's')];
    // 2a replaces 2s and is itself replaced by 2b, so the order of equal times matters.
    mergeCandleRows(list, [row(2, 'a'), row(2, 'b'), row(3, 'c')]);
    expect(list).toEqual([row(1, 's'), row(2, 'b'), row(3, 'c')]);
  });
});

describe('file names of the archive', () => {
  it.each([
    ['1m', '2024-03-05T23:59:59.999', '20240305', '2024-03-05', '2024-03-06'],
    ['1m', '2024-12-31T00:00', '20241231', '2024-12-31', '2025-01-01'],
    ['1h', '2024-12-31T23:00', '202412', '2024-12-01', '2025-01-01'],
    ['1D', '2024-12-31T00:00', '2024', '2024-01-01', '2025-01-01'],
  ] as const)('a candle of %s at %s is stored in the file of %s', (tf, moment, id, start, end) => {
    expect(getChunkId(utc(moment), tf)).toBe(id);
    expect(getChunkPeriod(id)).toEqual({ start: day(start), end: day(end) });
  });

  it('contain only characters that any file system allows', () => {
    expect(getChunkFileName('aggregate:BTCUSDT', '1m', '20240305')).toBe('qz-c-aggregate_BTCUSDT-1m-20240305');
    expect(convertInstrumentKeyToFileName('tv:NASDAQ:AAPL')).toBe('tv_NASDAQ_AAPL');
    // The name is cut after 30 characters and gets a suffix.
    expect(convertInstrumentKeyToFileName('tv:EXAMPLEEXCHANGE:SOMEVERYLONGINSTRUMENTSYMBOL')).toBe(
      'tv_EXAMPLEEXCHANGE_SOMEVERYLON_h76hu2',
    );
  });
});

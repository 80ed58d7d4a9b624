/*
 * Checks the averaging of prices and candles with small hand-worked inputs, where a price more
 * than 20% from the median is left out. The quote and candle cases call pure functions, so their
 * order doesn't matter. The case with `OutlierExchanges` differs: one instance carries its memory
 * from call to call, so its steps must stay in sequence.
 */
import { describe, expect, it, vi } from 'vitest';
import { calculateAverageCandles, averageQuotes } from './average';
import { OutlierExchanges } from './outlier-exchanges';
import type { Candle } from '../types';

/**
 * The cast lets invalid values through. Names follow the position, so the eighth price belongs to
 * `venue7`.
 */
const quotes = (...prices: unknown[]) => prices.map((p, i) => ({ ex: `venue${i}`, p: p as number }));

const candle = (t: number, price: number, v: number | null = 1): Candle => ({
  t,
  o: price,
  h: price + 2,
  l: price - 2,
  c: price,
  v,
});

describe('averageQuotes', () => {
  // For 100 and 150 the median is 125 and both lie 20% away, which is still accepted. For 100 and
  // 160 it is 130, both are about 23% away, and no price remains.
  it.each([
    ['a price that strays is left out', [100, 101, 200], 100.5, ['venue0', 'venue1'], ['venue2']],
    ['two that agree', [100, 140], 120, ['venue0', 'venue1'], []],
    ['two at the very edge', [100, 150], 125, ['venue0', 'venue1'], []],
    ['two that disagree give none', [100, 160], null, [], ['venue0', 'venue1']],
    ['two camps give none', [100, 100, 200, 200], null, [], ['venue0', 'venue1', 'venue2', 'venue3']],
    ['one alone is taken as it is', [7], 7, ['venue0'], []],
    ['what is no price takes no part', [0, -5, undefined, null, '100', NaN, Infinity, 50], 50, ['venue7'], []],
    ['nobody', [], null, [], []],
  ])('%s', (_, prices, p, venues, excluded) => {
    expect(averageQuotes(quotes(...prices))).toMatchObject({ p, venues, excluded, count: venues.length });
  });

  it('the 24-hour change is averaged over the exchanges that report it, the opening price only if all do', () => {
    const [a, b] = [
      { ex: 'a', p: 99, open: 90 },
      { ex: 'b', p: 101 },
    ];
    // Only `a` has an opening price, so the change is 99 / 90 - 1, and the 101 of `b` doesn't
    // enter it.
    const partly = averageQuotes([a, b]);
    expect(partly.open).toBeNull();
    expect(partly.ch24).toBeCloseTo(0.1);
    expect(averageQuotes([a, { ...b, open: 110 }])).toMatchObject({ open: 100, ch24: 0 });
    expect(averageQuotes([b])).toMatchObject({ open: null, ch24: null });
  });
});

it('after two exchanges disagreed, neither sets the price alone until they agree again or one has been missing for an hour', () => {
  const strays = new OutlierExchanges();
  const told = [[100, 160], [100], [null, 160], [100, 101], [100]].map((prices) => {
    return strays.averageWithoutOutliers('TWOUSDT', quotes(...prices)).p;
  });
  expect(told).toEqual([null, null, null, 100.5, 100]);
  // Disagreeing again is needed here, because the agreement above had already let 100 stand alone.
  strays.averageWithoutOutliers('TWOUSDT', quotes(100, 160));
  vi.setSystemTime(Date.now() + 3_600_000);
  expect(strays.averageWithoutOutliers('TWOUSDT', quotes(100)).p).toBe(100);
  vi.useRealTimers();
});

describe('calculateAverageCandles', () => {
  it('each candle is the average of the exchanges that agree at its time', () => {
    const venues = [
      [candle(0, 100, 5), candle(60_000, 100), candle(120_000, 100, 5)],
      [candle(0, 101, 7), candle(60_000, 200), candle(120_000, 102, null)],
      [candle(0, 150), candle(180_000, 103)],
    ];
    // At 60,000 the closes 100 and 200 disagree, so that moment yields no candle. At 120,000 one
    // volume is unknown, which makes the sum null.
    expect(calculateAverageCandles('1m', venues)).toEqual([
      { t: 0, o: 100.5, h: 102.5, l: 98.5, c: 100.5, v: 12, sources: 2 },
      { t: 120_000, o: 101, h: 103, l: 99, c: 101, v: null, sources: 2 },
      { t: 180_000, o: 103, h: 105, l: 101, c: 103, v: 1, sources: 1 },
    ]);
  });

  it('ignores a candle with an impossible price', () => {
    expect(calculateAverageCandles('1m', [[{ ...candle(0, 100), l: 0 }], [{ ...candle(0, 50), h: NaN }]])).toEqual([]);
  });

  it('daily candles that begin in another time zone are left out if most exchanges use UTC', () => {
    const [day, evening] = [86_400_000, 57_600_000];
    const usual = [candle(0, 100), candle(day, 101)];
    const shifted = [candle(evening, 100), candle(evening + day, 101)];
    expect(calculateAverageCandles('1D', [usual, shifted, usual]).map(({ t, sources }) => [t, sources])).toEqual([
      [0, 2],
      [day, 2],
    ]);
    // An empty list doesn't count as using UTC, so the shifted candles are kept.
    expect(calculateAverageCandles('1D', [shifted, []])).toHaveLength(2);
  });
});

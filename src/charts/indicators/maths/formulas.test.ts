/*
 * Checks the indicator formulas in three ways. Columns computed from one shared list of random
 * candles are compared with the results of a second library, padded with nulls so that the first
 * known candle is checked too. Small changed or handmade lists then test cases that the comparison
 * can't show, such as a flat price or a missing volume. The heat map is tested from the estimated
 * levels down to the opacity of its pixels. The parts that deal with days rely on hourly candles
 * whose first one begins at midnight UTC.
 */
import * as other from 'technicalindicators';
import { describe, expect, it } from 'vitest';
import { HOUR } from '../../../foundation/time/durations';
import type { Candle } from '../../model/types';
import { createRandomCandles } from '../fixture';
import { studyFormulas as ours } from './formulas';
import { renderHeatMapPixels } from './heat-map-pixels';
import type { ValueColumn } from './formula-table';

const candles = createRandomCandles(300);
/**
 * The other library takes separate lists of numbers, so an unknown volume becomes 0 here, while
 * our formulas get the candles themselves.
 */
const [high, low, close, volume] = [
  candles.map(({ h }) => h),
  candles.map(({ l }) => l),
  candles.map(({ c }) => c),
  candles.map(({ v }) => v ?? 0),
];

// The columns are computed while the tests are being collected and not inside a test, because
// `it.each` needs its table of cases at that time.
describe('indicators compared with another library', () => {
  const bands = ours.bollinger(close, 20, 2.5);
  const theirBands = other.bollingerbands({ period: 20, stdDev: 2.5, values: close });
  const macd = ours.macd(close, 12, 26, 9);
  const theirMacd = other.macd({
    values: close,
    fastPeriod: 12,
    slowPeriod: 26,
    signalPeriod: 9,
    SimpleMAOscillator: false,
    SimpleMASignal: false,
  });
  const stoch = ours.stochastic(candles, 14, 3);
  const theirStoch = other.stochastic({ high, low, close, period: 14, signalPeriod: 3 });
  const theirRsi = other.rsi({ period: 14, values: close });
  // The other library ignores the range of the first candle, so it gets an additional candle before ours that closes
  // inside the first one.
  const [before = 0] = close;
  const theirAtr = other.atr({ period: 14, high: [before, ...high], low: [before, ...low], close: [before, ...close] });
  // The VWAP of the other library doesn't restart at midnight, so each day is computed separately.
  const theirVwap = Array.from({ length: 13 }, (_, day) => {
    // 300 hourly candles are 12.5 days, so the thirteenth slice runs from 288 to 312 and holds
    // only the 12 candles that are left.
    const ofDay = (list: number[]): number[] => list.slice(day * 24, day * 24 + 24);
    return other.vwap({ high: ofDay(high), low: ofDay(low), close: ofDay(close), volume: ofDay(volume) });
  }).flat();

  // The other library rounds RSI to two decimals, so these values are compared with two digits.
  const cases: [name: string, first: number, ours: ValueColumn, theirs: (number | undefined)[], digits?: number][] = [
    ['SMA', 49, ours.sma(close, 50), other.sma({ period: 50, values: close })],
    ['EMA', 20, ours.ema(close, 21), other.ema({ period: 21, values: close })],
    ['Bollinger, upper', 19, bands.up, theirBands.map(({ upper }) => upper)],
    ['Bollinger, middle', 19, bands.mid, theirBands.map(({ middle }) => middle)],
    ['Bollinger, lower', 19, bands.dn, theirBands.map(({ lower }) => lower)],
    ['RSI', 14, ours.rsi(close, 14), theirRsi, 2],
    ["RSI's average", 27, ours.ema(ours.rsi(close, 14), 14), other.ema({ period: 14, values: theirRsi }), 2],
    ['MACD', 25, macd.macd, theirMacd.map(({ MACD }) => MACD)],
    ['MACD, signal', 33, macd.signal, theirMacd.map(({ signal }) => signal)],
    ['MACD, histogram', 33, macd.hist, theirMacd.map(({ histogram }) => histogram)],
    ['%K', 13, stoch.k, theirStoch.map(({ k }) => k)],
    ['%D', 15, stoch.d, theirStoch.map(({ d }) => d)],
    ['ATR', 13, ours.atr(candles, 14), theirAtr],
    ['average volume', 19, ours.volume(candles, 20).avg, other.sma({ period: 20, values: volume })],
    ['OBV', 0, ours.obv(candles), [0, ...other.obv({ close, volume })]],
    ['VWAP', 0, ours.vwap(candles), theirVwap],
  ];

  // `first` is the index of the first known value. An SMA over 50 candles needs candles 0 to 49,
  // so 49 nulls come before it.
  it.each(cases)('%s begins at candle %i and has the same values', (_name, first, column, theirs, digits = 8) => {
    // The other library leaves out leading candles but returns MACD rows whose signal is still
    // undefined. These are dropped, which is why the signal begins at 33 although the MACD line
    // begins at 25.
    const expected = theirs.filter((value) => value !== undefined).map((value) => expect.closeTo(value, digits));
    expect(column).toEqual([...Array<null>(first).fill(null), ...expected]);
  });
});

/**
 * Draws a column as text, with a point for null and an x for a value, so that an expected gap can
 * be read at its position.
 */
function known(column: ValueColumn): string {
  return column.map((value) => (value === null ? '.' : 'x')).join('');
}

describe('special cases of indicators', () => {
  it('RSI and Stochastic are 50 while the price does not change', () => {
    const flat = candles.slice(0, 16).map((candle) => ({ ...candle, o: 5, h: 5, l: 5, c: 5 }));
    // A period of 14 needs 14 price moves, so the first RSI is at index 14 and the slice from 13
    // still shows one null.
    expect(ours.rsi(ours.sourceOf(flat), 14).slice(13)).toEqual([null, 50, 50]);
    expect(ours.stochastic(flat, 14, 3).d.at(-1)).toBe(50);
    // Two gains of 1 and no loss leave an average loss of 0, for which the RSI is 100.
    expect(ours.rsi([1, 2, 3], 2).at(-1)).toBe(100);
  });

  it('an unknown volume is not counted as zero', () => {
    const gapped = candles.slice(0, 27).map((candle, index) => ({ ...candle, v: index === 20 ? null : 10 }));
    const exponential = ours.volume(gapped, 3, 'ema').avg;
    // The slice begins at candle 18. The gap at 20 is within the three candles of the average at
    // 20, 21 and 22, so the values return at 23.
    expect(known(ours.volume(gapped, 3).avg).slice(18)).toBe('xx...xxxx');
    // With a period of 3, each new volume has a weight of 2 / (3 + 1) = 0.5. The hidden average at
    // candle 20 falls from 10 to 5, and the next volume of 10 raises it to 7.5.
    expect(exponential.slice(19, 22)).toEqual([10, null, 7.5]);
    expect(known(ours.obv(gapped)).slice(18)).toBe('xx.......');
    // Unlike the OBV, which stays unknown to the end, the VWAP starts again with the candle at
    // midnight, index 24.
    expect(known(ours.vwap(gapped)).slice(18)).toBe('xx....xxx');
  });

  it('VWAP has no values for a day whose first candles are missing', () => {
    // Candles 21 to 23 belong to a day whose midnight candle isn't in the list. Candle 24 begins
    // the next day.
    expect(known(ours.vwap(candles.slice(21, 26)))).toBe('...xx');
  });

  it('Bollinger bands are as wide around an exponential average as around a simple one', () => {
    const [simple, moved] = [ours.bollinger(close, 20, 2), ours.bollinger(close, 20, 2, 'ema')];
    expect(moved.mid).toEqual(ours.ema(close, 20));
    // Only the middle line depends on the type of average, so the distance between the edges must
    // stay the same.
    expect(Number(moved.up[99]) - Number(moved.dn[99])).toBeCloseTo(Number(simple.up[99]) - Number(simple.dn[99]), 9);
  });
});

/**
 * Only the low can be chosen, and only candle 0 has volume, so its turnover is easy to calculate:
 * 3 * 100 = 300.
 */
const at = (index: number, l: number): Candle => ({
  t: index * HOUR,
  o: 100,
  h: 100,
  l,
  c: 100,
  v: index === 0 ? 3 : 0,
});

describe('the liquidation heat map', () => {
  it('ends every level at the first later candle that reaches its price', () => {
    const { levels } = ours.liqHeat(candles, { lookback: 250, lev25: false });
    expect(levels).toHaveLength(250 * 3 * 2);
    // A lookback of 250 out of 300 candles starts at index 50. The levels are ordered from the
    // oldest candle on, with long before short for each leverage.
    expect(levels.slice(0, 3).map(({ i, side }) => `${i} ${side}`)).toEqual(['50 long', '50 short', '50 long']);
    for (const { i, end, price, side } of levels) {
      // A plain search through all candles serves as the reference for the faster search in the
      // formula. The candle that opened a position doesn't count as reaching its level.
      const reached = candles.findIndex(({ h, l }, index) => index > i && (side === 'long' ? l <= price : h >= price));
      expect(end).toBe(reached < 0 ? 300 : reached);
    }
  });

  it('divides the turnover of a candle among the enabled leverages, and paints a level from the next candle to its end', () => {
    const heat = ours.liqHeat([at(0, 100), at(1, 100), at(2, 89), at(3, 100)], {
      lev25: false,
      lev50: false,
      lev100: false,
    });
    // Leverage 10 is the only one left and gets the whole turnover of 300, half for each side. Its
    // prices are 10% below and above 100. The low of 89 at candle 2 ends the long level, and the
    // short one keeps the number of candles, 4, as its end.
    expect(heat.levels.slice(0, 2)).toMatchObject([
      { price: 90, amt: 150, end: 2 },
      { price: expect.closeTo(110), amt: 150, end: 4 },
    ]);
    // With 20 units of price per row, 110 falls into the upper row and 90 into the lower one.
    const pixels = renderHeatMapPixels(
      { ...heat, levels: heat.levels.slice(0, 2) },
      { first: 0, cols: 6, rows: 2, lo: 80, hi: 120, opacity: 80 },
    );
    // Every fourth number is an opacity, and 80% of 255 is 204. Both levels start in column 1. The
    // long one stops at column 2, while the unreached one continues to the edge of the grid,
    // beyond the last candle.
    expect(Array.from(pixels ?? []).filter((_, index) => index % 4 === 3)).toEqual([
      0, 204, 204, 204, 204, 204, 0, 204, 204, 0, 0, 0,
    ]);
    // A strength of 0.5 lies halfway between the fifth and sixth of the ten colours. NaN is
    // treated like 0.
    expect([0, 0.5, 1, NaN].map(ours.heatRgb)).toEqual([
      [68, 1, 84],
      [35, 144, 140],
      [253, 231, 37],
      [68, 1, 84],
    ]);
  });
});

import { expect, test } from 'vitest';
import { DAY } from '../../../foundation/time/durations';
import { CandleIndexConverter } from './candle-index-converter';
import { clipSegmentToBox, extendRayBeyondPlot } from './segments';

const PLOT = { left: 0, top: 0, right: 100, bottom: 50 };
/** The daily candles of a Thursday, Friday, Monday and Tuesday. The weekend between them has none. */
const WEEK = [0, 1, 4, 5].map((day) => ({ t: day * DAY }));

test.each([
  ['before the first candle', -5, -3],
  ['over a weekend', 2, 1 + 1 / 3],
  ['on a candle', 4, 2],
  ['after the last', 10, 6],
])('a time %s is converted to its candle index and back', (_, day, index) => {
  const moments = new CandleIndexConverter(WEEK, DAY);
  expect(moments.idxOf(day * DAY)).toBeCloseTo(index, 9);
  expect(moments.timeOf(index)).toBeCloseTo(day * DAY, 3);
});

test('without a given candle length, the average distance of the candles is used, and a day for a single candle', () => {
  expect(new CandleIndexConverter(WEEK).timeOf(6)).toBe(10 * DAY);
  expect(new CandleIndexConverter([{ t: 0 }]).idxOf(2 * DAY)).toBe(2);
});

test('a line on a share’s chart keeps its price when older candles are loaded', () => {
  const workdays = Array.from({ length: 700 }, (_, day) => ({ t: day * DAY })).filter(
    ({ t }) => new Date(t).getUTCDay() % 6 > 0,
  );
  const [a, b, now] = [100, 300, 699].map((day) => day * DAY) as [number, number, number];
  const rises = [0, 300].map((loaded) => {
    const moments = new CandleIndexConverter(workdays.slice(loaded), DAY);
    return (moments.idxOf(now) - moments.idxOf(a)) / (moments.idxOf(b) - moments.idxOf(a));
  });
  expect(rises[1]).toBeCloseTo(rises[0] ?? 0, 1);
});

test('a time late in a candle belongs to that candle, even if the next candle opens nearer to it', () => {
  const moments = new CandleIndexConverter(WEEK, DAY);
  expect([moments.getOpenTimeOfCandleAt(3 * DAY), moments.getNearestCandleOpenTime(3 * DAY)]).toEqual([DAY, 4 * DAY]);
});

test('a ray is vertical only if both points have the same x; a steep ray keeps its slope', () => {
  expect(extendRayBeyondPlot({ x: 10, y: 40 }, { x: 10, y: 30 }, PLOT)).toEqual({ x: 10, y: -4000 });
  expect(extendRayBeyondPlot({ x: 10, y: 40 }, { x: 10.25, y: 39.9375 }, PLOT)).toEqual({ x: 140, y: 7.5 });
  expect(extendRayBeyondPlot({ x: 10, y: 40 }, { x: 0, y: 30 }, PLOT)).toEqual({ x: -40, y: -10 });
});

const cut = (x1: number, y1: number, x2: number, y2: number) => {
  const part = clipSegmentToBox(
    [
      { x: x1, y: y1 },
      { x: x2, y: y2 },
    ],
    PLOT,
  );
  return part?.flatMap(({ x, y }) => [x, y].map((at) => Math.round(at) + 0));
};

test('a line is clipped to the plot', () => {
  expect(cut(-1e9, 20, 1e9, 20)).toEqual([0, 20, 100, 20]);
  expect(cut(50, 25, 150, 125)).toEqual([50, 25, 75, 50]);
  expect(cut(-10, 60, 200, 60)).toBeUndefined();
  expect(cut(90, -30, 130, 10)).toBeUndefined();
});

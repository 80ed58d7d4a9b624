import { expect, test } from 'vitest';
import type { ChartLayout } from '../../../charts/model/types';
import { findTopCoveringFewestCandles } from './window-placement';

/**
 * 100 candles, each four pixels wide, in a plot that reaches from 20 to 420 px below the top. A price equals its
 * distance from the top in pixels, so higher numbers are further down.
 */
const layout = { padL: 0, padT: 20, plotW: 400, plotH: 400, slot: 4, X: (i: number) => 4 * i + 2, Y: (y: number) => y };
const from = (high: number, low: number) => ({ t: 0, o: high, h: high, l: low, c: low, v: null });
const candles = Array.from({ length: 100 }, (_, i) => (i < 50 ? from(30, 200) : from(200, 410)));

test.each([
  ['under the candles at the left', 0, [], [200, 320]],
  ['over those at the right, and under the tools of a drawing', 250, [], [70, 100]],
  ['over them, and clear of a label there', 250, [40], [54, 120]],
  ['at the left no label is in its way', 0, [300], [200, 320]],
  ['between two labels, whatever it covers', 250, [40, 150, 390], [164, 276]],
])('the trading window opens %s', (_, left, levels, [least, most]) => {
  const top = findTopCoveringFewestCandles(
    { layout: layout as ChartLayout, candles, labeledPrices: levels },
    left,
    150,
    100,
  );
  expect(top).toBeGreaterThanOrEqual(least ?? 0);
  expect(top).toBeLessThanOrEqual(most ?? 0);
});

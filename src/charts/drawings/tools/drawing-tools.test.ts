/*
 * Checks four parts of the drawing tools: completing a stored style, the prices an alert watches,
 * the text of a ruler, and which labels end up among a drawing's shapes. Most cases are table rows
 * that call the functions directly with plain objects. Only the label cases need a chart view,
 * which comes from the test editor. The language is shared state, so the ruler cases set it back
 * to Russian.
 */
import { expect, onTestFinished, test } from 'vitest';
import { i18n } from '../../../foundation/i18n';
import { DAY, HOUR, MINUTE } from '../../../foundation/time/durations';
import { createTestEditor, createPoint } from '../edits/fixture';
import { CandleIndexConverter } from '../geometry/candle-index-converter';
import type { StoredStyle, DrawingSketch, ToolId } from './drawing';
import { getDashPattern, getDrawingStyle } from './drawing-style';
import { formatMeasurement } from './measure';
import { computeDrawingGeometry, getDrawingLinePricesAt } from './drawing-tools';

test('invalid values of a stored style are replaced by defaults', () => {
  // The cast lets values of the wrong type or outside the accepted set through the compiler, as
  // stored data could contain them.
  const wrong = { color: 'red', w: 5, dash: 5, opacity: '0.5', textColor: '#12' } as unknown as StoredStyle;
  expect(getDrawingStyle(wrong)).toEqual({
    color: '#FFB020',
    w: 2,
    dash: 0,
    opacity: 1,
    textColor: '#FFB020',
    textSize: 13,
  });
  // Without a stored text size, the default follows the line width: 13 at width 2 above, 17 at
  // width 4 here.
  expect(getDrawingStyle({ w: 4, opacity: -0.2 })).toMatchObject({ textSize: 17, opacity: 0 });
  expect([100, 3].map((textSize) => getDrawingStyle({ textSize }).textSize)).toEqual([72, 8]);
  expect([1, 4].map((w) => getDashPattern(getDrawingStyle({ w, dash: 1 }))[1])).toEqual([5, 14]);
});

test.each<[ToolId, number[][]]>([
  ['hline', [[100], [100], [100]]],
  ['hray', [[], [100], [100]]],
  ['trend', [[], [150], []]],
  ['arrow', [[], [150], []]],
  ['ray', [[], [150], [300]]],
  ['xline', [[0], [150], [300]]],
  ['channel', [[], [150, 130], []]],
  ['rect', [[], [], []]],
])('the prices that an alert on a %s watches before, between and after its points', (type, prices) => {
  const drawing = { type, a: { t: 10, v: 100 }, b: { t: 20, v: 200 }, off: -20 };
  // At 15, halfway between the points, the price is 100 + 100 × 5 / 10 = 150, and the channel's
  // second line is at 150 − 20 = 130. A rectangle has no alert time range, so its list stays
  // empty.
  expect([0, 15, 30].map((t) => getDrawingLinePricesAt(drawing, t))).toEqual(prices);
});

test('an alert has no price after the first point of a ray into the past, and never one on a vertical line', () => {
  const a = { t: 20, v: 200 };
  // The ray runs from 20 back through 10, so its range is −Infinity to 20. At 0 the price is 200 −
  // 100 × 20 / 10 = 0.
  expect([0, 21].map((t) => getDrawingLinePricesAt({ type: 'ray', a, b: { t: 10, v: 100 } }, t))).toEqual([[0], []]);
  // Equal times would make the slope divide by zero, so the list is empty even at that very time.
  expect(getDrawingLinePricesAt({ type: 'xline', a, b: { t: 20, v: 100 } }, 20)).toEqual([]);
});

test.each([
  ['ru', 53_913, 55_153, 3 * DAY + 4 * HOUR, '+1 240 (+2,30%) · 19 св. · 3д 4ч'],
  ['en', 100, 90, 2 * HOUR - 10_000, '−10.00 (−10.00%) · 0 bars · 2h'],
  ['en', 0, 0, DAY - 1000, '0 · 6 bars · 1d'],
  ['zh', 0.00000002, 0.00000003, 5 * MINUTE, '+0.00000001000 (+50.00%) · 0 根K线 · 5分'],
])('the text of a ruler in %s from %d to %d', (lang, from, to, t, text) => {
  i18n.set(lang);
  // Runs even if the assertion fails; the label cases below expect a decimal comma.
  onTestFinished(() => void i18n.set('ru'));
  const ruler = { type: 'measure', a: { t: 0, v: from }, b: { t, v: to } } as const;
  // With 4-hour candles, 3 days and 4 hours are 76 / 4 = 19 bars. Two hours less 10 seconds round
  // to 0 bars, but to 120 minutes.
  expect(formatMeasurement(ruler, new CandleIndexConverter([{ t: 0 }], 4 * HOUR)).replaceAll('\u00a0', ' ')).toBe(text);
});

test.each<[string, DrawingSketch, string[]]>([
  [
    'a ruler partly in view has its text',
    { type: 'measure', a: createPoint(-9, 100), b: createPoint(5, 200) },
    ['+100,00'],
  ],
  ['a ruler left of the plot leaves none', { type: 'measure', a: createPoint(-9, 100), b: createPoint(-5, 200) }, []],
  ['a ruler over the plot leaves none', { type: 'measure', a: createPoint(5, 600), b: createPoint(9, 700) }, []],
  [
    'tall Fibonacci levels are all named',
    { type: 'fib', a: createPoint(5, 100), b: createPoint(9, 300) },
    ['0', '0.236', '0.382', '0.5', '0.618', '0.786', '1'],
  ],
  [
    'low ones only where there is room',
    { type: 'fib', a: createPoint(5, 100), b: createPoint(9, 140) },
    ['0', '0.618', '1'],
  ],
])('%s', (_, drawing, firstWords) => {
  const coordinates = createTestEditor().view();
  const shapes = coordinates
    ? computeDrawingGeometry(drawing, coordinates, { size: 12, measureWidth: () => 80 }).shapes
    : null;
  // Without a view this is undefined, which doesn't equal an empty list, so the cases that expect
  // no text can't pass by accident.
  expect(shapes?.flatMap((shape) => (shape.kind === 'words' ? shape.text.split(' ', 1) : []))).toEqual(firstWords);
});

import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { type ChartRectangle, getLabelBox, findFreeLabelPosition, getMaxLabelWidth } from './label-placement';

const plot: ChartRectangle = { left: 0, right: 560, top: 60, bottom: 360 };
const box = fc
  .record({ left: fc.nat(300), top: fc.nat(300), width: fc.integer({ min: 200, max: 380 }), height: fc.nat(300) })
  .map(({ left, top, width, height }): ChartRectangle => ({ left, top, right: left + width, bottom: top + height }));
const isApart = (a: ChartRectangle, b: ChartRectangle): boolean =>
  a.right <= b.left || b.right <= a.left || a.bottom <= b.top || b.bottom <= a.top;

test('labels stay inside the plot and cover neither each other nor what floats over the chart', () => {
  const labels = fc.array(
    fc.record({ y: fc.integer({ min: 60, max: 360 }), width: fc.integer({ min: 90, max: 250 }) }),
    {
      maxLength: 6,
    },
  );
  let placed = 0;
  fc.assert(
    fc.property(labels, fc.array(box, { maxLength: 2 }), (all, covered) => {
      const taken = [...covered];
      for (const { y, width } of all.toSorted((a, b) => a.y - b.y)) {
        const spot = findFreeLabelPosition(y, () => width, plot, taken);
        const label = getLabelBox(spot, () => width);
        const inPlot = label.left >= plot.left && spot.y >= plot.top && spot.y <= plot.bottom;
        const isFree = inPlot && taken.every((other) => isApart(label, other));
        // Without free space the label is at the height of its price and covers others.
        expect(isFree || (spot.x === plot.right && spot.y === y)).toBe(true);
        if (isFree) placed++;
        taken.push(label);
      }
    }),
    { numRuns: 500, seed: 1 },
  );
  expect(placed).toBeGreaterThan(500);
});

test.each<[string, number, readonly ChartRectangle[], object]>([
  ['alone at the scale', 200, [], { x: 560, y: 200 }],
  ['left of a near one', 210, [{ left: 400, right: 560, top: 188, bottom: 213 }], { x: 394, y: 210 }],
  ['right of the bot', 200, [{ left: 12, right: 300, top: 80, bottom: 350 }], { x: 560, y: 200 }],
  ['under a row that is full', 210, [{ left: 90, right: 560, top: 188, bottom: 213 }], { x: 560, y: 225.5 }],
  ['over it at the lower edge', 355, [{ left: 90, right: 560, top: 340, bottom: 365 }], { x: 560, y: 327.5 }],
])('a label stands %s', (_, y, taken, spot) => {
  expect(findFreeLabelPosition(y, () => 200, plot, taken)).toEqual(spot);
});

test.each<[string, ChartRectangle, number]>([
  ['beside the bot', { left: 12, right: 320, top: 80, bottom: 350 }, 234],
  ['beside a minimised window', { left: 12, right: 320, top: 80, bottom: 152 }, 560],
  ['where nothing fits beside it', { left: 12, right: 450, top: 80, bottom: 350 }, 560],
])('a label may be as wide as there is room %s', (_, box, room) => {
  expect(getMaxLabelWidth(plot, [box])).toBe(room);
});

import { expect, it } from 'vitest';
import type { ChartLayout } from '../../model/types';
import type { ValueColumn } from '../maths/formula-table';
import { SeriesPlotter } from './series-plotter';

/**
 * Returns the path that is drawn for these values: "M" moves to a point, and "L" draws a line to it. Each value is its
 * own y coordinate, and `slot` is the distance between two values in pixels.
 */
function traced(values: ValueColumn, slot: number): string[] {
  const path: string[] = [];
  const step = (name: string) => (x: number, y: number) => path.push(`${name}${x},${y}`);
  const ctx = {
    beginPath() {},
    stroke() {},
    setLineDash() {},
    moveTo: step('M'),
    lineTo: step('L'),
  } as unknown as CanvasRenderingContext2D;
  const layout = { slot, X: (index: number) => index * slot } as ChartLayout;
  const plot = new SeriesPlotter(
    { ctx, layout, points: [], i0: 0, i1: values.length - 1 },
    { top: 0, height: 100 },
    (value) => value,
  );
  plot.strokeLine(values, { color: '#fff' });
  return path;
}

it('a line is interrupted at a missing value', () => {
  expect(traced([null, 1, 2, null, 3, 4], 10)).toEqual(['M10,1', 'L20,2', 'M40,3', 'L50,4']);
});

it('a line has one point for each column of pixels, and a spike stays visible', () => {
  const path = traced(
    Array.from({ length: 10_000 }, (_, index) => (index === 5003 ? 90 : 10)),
    0.125,
  );
  expect(path).toHaveLength(1250);
  expect(path).toContain('L625.375,90');
});

it('a line that leaves its pane is cut off shortly outside the edge', () => {
  expect(traced([8, 1008, 5e9, 1008, 8], 10)).toEqual(['M0,8', 'L1,108', 'M39,108', 'L40,8']);
});

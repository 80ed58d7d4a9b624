/**
 * Renders liquidation levels as pixels: a column for each candle, brighter where larger amounts would be liquidated.
 */
import { clamp } from '../../../foundation/helpers';
import type { ValueRange } from '../../model/types';
import type { LiquidationLevels } from './liquidation-levels';

/** The colours from the smallest to the largest amount: violet, blue, green, yellow. */
const HEAT_COLORS = [
  [68, 1, 84],
  [72, 40, 120],
  [62, 74, 137],
  [49, 104, 142],
  [38, 130, 142],
  [31, 158, 137],
  [53, 183, 121],
  [109, 205, 89],
  [180, 222, 44],
  [253, 231, 37],
] as const;

/** Returns red, green and blue for a strength from 0 to 1. */
export function getHeatColor(strength: number): number[] {
  const position = (Number.isFinite(strength) ? clamp(strength, 0, 1) : 0) * (HEAT_COLORS.length - 1);
  const stop = Math.floor(position);
  const [from = HEAT_COLORS[0], to = from] = [HEAT_COLORS[stop], HEAT_COLORS[stop + 1]];
  return from.map((channel, at) => Math.round(channel + ((to[at] ?? channel) - channel) * (position - stop)));
}

export interface HeatGrid extends ValueRange {
  /** The index of the candle in the first column. */
  first: number;
  cols: number;
  rows: number;
  /** The opacity in per cent. */
  opacity: number;
}

/**
 * Returns the amount that would be liquidated in each cell of the heat map, row by row. Each level is only added at its
 * first cell and subtracted after its last one; a running sum along the row fills the cells between.
 */
function sumAmountsPerCell({ levels, n }: LiquidationLevels, { first, cols, rows, lo, hi }: HeatGrid): Float64Array {
  const cells = new Float64Array(rows * cols);
  const add = (at: number, amount: number): number => (cells[at] = (cells[at] ?? 0) + amount);
  for (const { i, end, price, amt } of levels) {
    const row = Math.floor(((hi - price) / (hi - lo)) * rows);
    const from = Math.max(i + 1 - first, 0);
    const to = end >= n ? cols - 1 : Math.min(end - first, cols - 1);
    if (!(row >= 0 && row < rows) || to < from) continue;
    add(row * cols + from, amt);
    if (to + 1 < cols) add(row * cols + to + 1, -amt);
  }
  for (let at = 0; at < cells.length; at++) if (at % cols > 0) add(at, cells[at - 1] ?? 0);
  return cells;
}

/** Cells with a lower strength stay transparent, which also hides rounding errors of the sums. */
const MIN_VISIBLE_STRENGTH = 0.12;

/** Returns the red, green, blue and opacity of each pixel, or null if no level is in view. */
export function renderHeatMapPixels(heat: LiquidationLevels, grid: HeatGrid): Uint8ClampedArray<ArrayBuffer> | null {
  const cells = sumAmountsPerCell(heat, grid);
  const largestAmount = cells.reduce((largest, amount) => Math.max(largest, amount), 0);
  if (!(largestAmount > 0)) return null;
  const pixels = new Uint8ClampedArray(cells.length * 4);
  const words = new Uint32Array(pixels.buffer);
  cells.forEach((amount, at) => {
    if (amount === cells[at - 1]) {
      words[at] = words[at - 1] ?? 0;
      return;
    }
    const strength = (amount / largestAmount) ** 0.7;
    if (!(strength >= MIN_VISIBLE_STRENGTH)) return;
    pixels.set(getHeatColor(strength), at * 4);
    pixels[at * 4 + 3] = Math.round(((255 * grid.opacity) / 100) * Math.min(1, strength * 1.25));
  });
  return pixels;
}

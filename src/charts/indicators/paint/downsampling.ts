/** Far zoomed out many candles share a column of pixels: a line needs one point there, and bars one bar. */
import type { InputValues } from '../maths/column-calculator';

export interface VisibleBars {
  i0: number;
  i1: number;
  /** Pixels for a candle. */
  slot: number;
}

/**
 * The indexes to paint, in unbroken runs of known values. Of the candles of one column the one is taken that lies
 * farthest from `base`, or without one from the point before it, so that a spike stays. Columns are counted from
 * the first candle, not from the edge of the view: a line doesn't flicker while it is panned.
 */
export function downsampleVisible(values: InputValues, { i0, i1, slot }: VisibleBars, base?: number): number[][] {
  const perColumn = Math.max(1, Math.round(1 / slot));
  const runs: number[][] = [];
  let run: number[] | null = null;
  let from = 0;
  let best = -1;
  let farthest = -1;
  let columnEnd = -1;
  for (let i = i0; i <= i1; i++) {
    const value = values[i];
    if (value == null) {
      run = null;
      continue;
    }
    if (i > columnEnd) columnEnd = i - (i % perColumn) + perColumn - 1;
    if (!run) {
      runs.push((run = []));
      from = base ?? value;
    }
    const away = Math.abs(value - from);
    if (away > farthest) {
      best = i;
      farthest = away;
    }
    if (i === columnEnd || i === i1 || values[i + 1] == null) {
      run.push(best);
      from = base ?? values[best] ?? value;
      farthest = -1;
    }
  }
  return runs;
}

/** The smallest and the largest known value in view; `lo` is above `hi` when none is known. */
export function findVisibleExtremes(
  columns: readonly (InputValues | null | false)[],
  { i0, i1 }: Omit<VisibleBars, 'slot'>,
): { lo: number; hi: number } {
  let lo = Infinity;
  let hi = -Infinity;
  for (const column of columns) {
    if (!column) continue;
    for (let i = i0; i <= i1; i++) {
      const value = column[i];
      if (value == null || !Number.isFinite(value)) continue;
      if (value < lo) lo = value;
      if (value > hi) hi = value;
    }
  }
  return { lo, hi };
}

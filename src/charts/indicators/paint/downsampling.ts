/** Reduces the points to paint when many candles share a column of pixels. */
import type { InputValues } from '../maths/formula-table';

export interface VisibleCandles {
  i0: number;
  i1: number;
  /** The horizontal space of one candle in pixels, including the gap to the next. */
  slot: number;
}

/**
 * Returns the indexes of the values to paint, grouped into runs that contain no gaps. If several candles share a column
 * of pixels, only the value farthest from `referenceValue` is painted, so that peaks stay visible. By default the
 * reference is the previously painted value. Columns are counted from the first candle and not from the edge of the
 * view, because the line would otherwise flicker during panning.
 */
export function getDownsampledIndexRuns(
  values: InputValues,
  { i0, i1, slot }: VisibleCandles,
  referenceValue?: number,
): number[][] {
  const perColumn = Math.max(1, Math.round(1 / slot));
  const runs: number[][] = [];
  let run: number[] | null = null;
  let reference = 0;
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
      reference = referenceValue ?? value;
    }
    const distance = Math.abs(value - reference);
    if (distance > farthest) {
      best = i;
      farthest = distance;
    }
    if (i === columnEnd || i === i1 || values[i + 1] == null) {
      run.push(best);
      reference = referenceValue ?? values[best] ?? value;
      farthest = -1;
    }
  }
  return runs;
}

/** Returns the smallest and the largest visible value. If there is none, `lo` is greater than `hi`. */
export function findVisibleExtremes(
  columns: readonly (InputValues | null | false)[],
  { i0, i1 }: Omit<VisibleCandles, 'slot'>,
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

/** A line of a few dozen values beside a figure. */
import type { SparklineCanvas, SparklinePoints } from '../../foundation/ui/tips/sparkline-tooltips';
import { type PixelPoint, strokePath } from '../paint/stroke-path';

export interface SparklineOptions {
  /** False: the line alone. */
  area?: boolean;
}

/** Of a canvas that isn't laid out yet. */
const SIZE = { width: 80, height: 28 };
const LINE = 1.6;
/** Values that differ by a smaller part of themselves are equal: sums of fractions leave such crumbs. */
const EQUAL = 1e-9;

/** Where the line goes in a box of this size, gaps in the values left out; null for less than two values. */
export function computeSparklinePoints(
  values: readonly (number | null | undefined)[],
  width: number,
  height: number,
): Omit<SparklinePoints, 'color'> | null {
  const known = values.flatMap((value, i) => (value != null && Number.isFinite(value) ? [{ value, i }] : []));
  if (known.length < 2) return null;
  let low = Math.min(...known.map(({ value }) => value));
  let high = Math.max(...known.map(({ value }) => value));
  if (high - low <= EQUAL * Math.max(Math.abs(high), Math.abs(low))) {
    low -= 1;
    high += 1;
  }
  const pts = known.map(({ value }, k): PixelPoint => [
    1 + (k / (known.length - 1)) * (width - 2),
    2 + ((high - value) / (high - low)) * (height - 4),
  ]);
  return { pts, idx: known.map(({ i }) => i) };
}

/** An empty canvas at the device's own resolution, measured in display pixels. */
function prepare(canvas: HTMLCanvasElement, width: number, height: number): CanvasRenderingContext2D | null {
  const ratio = globalThis.devicePixelRatio || 1;
  const [w, h] = [Math.round(width * ratio), Math.round(height * ratio)];
  if (canvas.width !== w) canvas.width = w;
  if (canvas.height !== h) canvas.height = h;
  const ctx = canvas.getContext('2d');
  ctx?.setTransform(ratio, 0, 0, ratio, 0, 0);
  ctx?.clearRect(0, 0, width, height);
  return ctx;
}

/** Leaves on the canvas what the tip under the mouse needs. */
export function spark(
  canvas: SparklineCanvas | null | undefined,
  values: readonly (number | null | undefined)[],
  color: string,
  { area = true }: SparklineOptions = {},
): void {
  if (!canvas) return;
  const width = canvas.clientWidth || SIZE.width;
  const height = canvas.clientHeight || SIZE.height;
  const ctx = prepare(canvas, width, height);
  const places = computeSparklinePoints(values, width, height);
  canvas._spk = places && { ...places, color };
  if (ctx && places) strokePath(ctx, places.pts, color, LINE, height, area);
}

/** Small line charts without scales, next to a number. */
import type { SparklineCanvas, SparklinePoints } from '../../foundation/ui/tips/sparkline-tooltips';
import { type PixelPoint, strokePathWithArea } from '../paint/stroke-path-with-area';

export interface SparklineOptions {
  /** False leaves out the filled area under the line. */
  area?: boolean;
}

/** The size in pixels that is assumed while the canvas has no layout yet. */
const FALLBACK_SIZE = { width: 80, height: 28 };
const LINE_WIDTH = 1.6;
/** The relative difference below which values count as equal, because of rounding errors. */
const EQUAL_TOLERANCE = 1e-9;

/** Returns the positions of the known values in a box of this size, or null if there are fewer than two. */
export function computeSparklinePoints(
  values: readonly (number | null | undefined)[],
  width: number,
  height: number,
): Omit<SparklinePoints, 'color'> | null {
  const known = values.flatMap((value, i) => (value != null && Number.isFinite(value) ? [{ value, i }] : []));
  if (known.length < 2) return null;
  let low = Math.min(...known.map(({ value }) => value));
  let high = Math.max(...known.map(({ value }) => value));
  if (high - low <= EQUAL_TOLERANCE * Math.max(Math.abs(high), Math.abs(low))) {
    low -= 1;
    high += 1;
  }
  const pts = known.map(({ value }, k): PixelPoint => [
    1 + (k / (known.length - 1)) * (width - 2),
    2 + ((high - value) / (high - low)) * (height - 4),
  ]);
  return { pts, idx: known.map(({ i }) => i) };
}

/** Clears a canvas and prepares it for painting in CSS pixels at the screen's resolution. */
function prepareCanvas(canvas: HTMLCanvasElement, width: number, height: number): CanvasRenderingContext2D | null {
  const ratio = globalThis.devicePixelRatio || 1;
  const [w, h] = [Math.round(width * ratio), Math.round(height * ratio)];
  if (canvas.width !== w) canvas.width = w;
  if (canvas.height !== h) canvas.height = h;
  const ctx = canvas.getContext('2d');
  ctx?.setTransform(ratio, 0, 0, ratio, 0, 0);
  ctx?.clearRect(0, 0, width, height);
  return ctx;
}

/** Paints a sparkline. The points are stored on the canvas element for the tooltip that appears on hover. */
export function paintSparkline(
  canvas: SparklineCanvas | null | undefined,
  values: readonly (number | null | undefined)[],
  color: string,
  { area = true }: SparklineOptions = {},
): void {
  if (!canvas) return;
  const width = canvas.clientWidth || FALLBACK_SIZE.width;
  const height = canvas.clientHeight || FALLBACK_SIZE.height;
  const ctx = prepareCanvas(canvas, width, height);
  const line = computeSparklinePoints(values, width, height);
  canvas._spk = line && { ...line, color };
  if (ctx && line) strokePathWithArea(ctx, line.pts, color, LINE_WIDTH, height, area);
}

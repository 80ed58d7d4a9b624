import { hexA } from '../../foundation/pictures/colors';

/** A position on the canvas in CSS pixels. */
export type PixelPoint = readonly [x: number, y: number];

/** The opacity of the filled area next to the line. */
const OPACITY_AT_LINE = 0.28;
/**
 * The opacity of the filled area at its base, if the line is below the base. If the line is above the base, the area
 * fades out completely.
 */
const OPACITY_AT_BASE = 0.03;

function fillArea(
  ctx: CanvasRenderingContext2D,
  points: readonly PixelPoint[],
  color: string,
  baseY: number,
  isBelowBase: boolean,
): void {
  const heights = points.map(([, y]) => y);
  const [from, to] = isBelowBase ? [baseY, Math.max(...heights)] : [Math.min(...heights), baseY];
  const gradient = ctx.createLinearGradient(0, from, 0, to);
  gradient.addColorStop(0, hexA(color, isBelowBase ? OPACITY_AT_BASE : OPACITY_AT_LINE));
  gradient.addColorStop(1, hexA(color, isBelowBase ? OPACITY_AT_LINE : 0));
  const [first, last] = [points[0], points.at(-1)];
  if (!first || !last) return;
  tracePath(ctx, points);
  ctx.lineTo(last[0], baseY);
  ctx.lineTo(first[0], baseY);
  ctx.closePath();
  ctx.fillStyle = gradient;
  ctx.fill();
}

function tracePath(ctx: CanvasRenderingContext2D, points: readonly PixelPoint[]): void {
  ctx.beginPath();
  for (const [x, y] of points) ctx.lineTo(x, y);
}

/**
 * Strokes a line through the points. If `hasArea` is true, also fills the area between the line and the vertical
 * position `baseY`. `isBelowBase` tells whether the line is below this position.
 */
export function strokePathWithArea(
  ctx: CanvasRenderingContext2D,
  points: readonly PixelPoint[],
  color: string,
  width = 2,
  baseY?: number | null,
  hasArea = false,
  isBelowBase = false,
): void {
  if (points.length === 0) return;
  ctx.save();
  if (hasArea && baseY != null) fillArea(ctx, points, color, baseY, isBelowBase);
  tracePath(ctx, points);
  ctx.strokeStyle = color;
  ctx.lineWidth = width;
  ctx.lineJoin = 'round';
  ctx.lineCap = 'round';
  ctx.stroke();
  ctx.restore();
}

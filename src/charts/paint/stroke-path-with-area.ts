import { addAlpha } from '../../foundation/pictures/colors';

/** A position on the canvas in CSS pixels. */
export type PixelPoint = readonly [x: number, y: number];

/** The opacity of the filled area at the line's highest point. Towards its base, the area fades out completely. */
const OPACITY_AT_LINE = 0.28;

function fillArea(ctx: CanvasRenderingContext2D, points: readonly PixelPoint[], color: string, baseY: number): void {
  const gradient = ctx.createLinearGradient(0, Math.min(...points.map(([, y]) => y)), 0, baseY);
  gradient.addColorStop(0, addAlpha(color, OPACITY_AT_LINE));
  gradient.addColorStop(1, addAlpha(color, 0));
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
 * position `baseY`.
 */
export function strokePathWithArea(
  ctx: CanvasRenderingContext2D,
  points: readonly PixelPoint[],
  color: string,
  width = 2,
  baseY?: number | null,
  hasArea = false,
): void {
  if (points.length === 0) return;
  ctx.save();
  if (hasArea && baseY != null) fillArea(ctx, points, color, baseY);
  tracePath(ctx, points);
  ctx.strokeStyle = color;
  ctx.lineWidth = width;
  ctx.lineJoin = 'round';
  ctx.lineCap = 'round';
  ctx.stroke();
  ctx.restore();
}

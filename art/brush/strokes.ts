import { withAlpha } from './colour';
import type { Point } from './outlines';
import type { Paint, CanvasContext } from './paper';

export function fillOutline(pen: CanvasContext, outline: string, paint: Paint): void {
  pen.fillStyle = paint;
  // oxlint-disable-next-line unicorn/no-array-fill-with-reference-type -- a canvas, not an array
  pen.fill(new Path2D(outline));
}

export function strokeOutline(pen: CanvasContext, outline: string, width: number, paint: Paint): void {
  Object.assign(pen, { strokeStyle: paint, lineWidth: width, lineCap: 'round', lineJoin: 'round' });
  pen.stroke(new Path2D(outline));
}

export function drawClipped(pen: CanvasContext, outline: string, draw: () => void): void {
  pen.save();
  pen.clip(new Path2D(outline));
  draw();
  pen.restore();
}

/** Runs `draw` with the origin moved to a point and the units scaled. */
export function drawAt(pen: CanvasContext, [x, y]: Point, scale: number, draw: () => void): void {
  pen.save();
  pen.transform(scale, 0, 0, Math.abs(scale), x, y);
  draw();
  pen.restore();
}

/** A gradient with evenly spaced colours from one point to another. */
export function createGradient(pen: CanvasContext, from: Point, to: Point, colours: readonly string[]): CanvasGradient {
  const gradient = pen.createLinearGradient(...from, ...to);
  colours.forEach((colour, index) => gradient.addColorStop(index / (colours.length - 1), colour));
  return gradient;
}

export const createDownwardGradient = (
  pen: CanvasContext,
  top: number,
  bottom: number,
  colours: readonly string[],
): CanvasGradient => createGradient(pen, [0, top], [0, bottom], colours);

/** A soft oval of light. `reach` is how far below its middle it is drawn, as a multiple of its radius. */
export function fillGlow(
  pen: CanvasContext,
  [x, y]: Point,
  [rx, ry]: Point,
  colour: string,
  alpha: number,
  reach = 1,
): void {
  pen.save();
  pen.translate(x, y);
  pen.scale(rx, ry);
  const light = pen.createRadialGradient(0, 0, 0, 0, 0, 1);
  for (let step = 0; step <= 8; step++) light.addColorStop(step / 8, withAlpha(colour, alpha * (1 - step / 8) ** 1.9));
  pen.fillStyle = light;
  pen.fillRect(-1, -1, 2, 1 + reach);
  pen.restore();
}

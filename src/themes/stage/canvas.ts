/**
 * Short functions for drawing on a canvas, shared by all animated themes. A colour is written as its three channels:
 * "255, 214, 130".
 */
import { createSurface } from './surfaces';
import { FULL_TURN } from './random';

export type CanvasContext = CanvasRenderingContext2D;
export type CanvasPicture = HTMLCanvasElement;
export type ColourStop = readonly [at: number, rgb: string, alpha: number];

export const WHITE = '255, 255, 255';

export const rgba = (rgb: string, alpha: number): string => `rgba(${rgb}, ${alpha})`;

/** Multiplies every channel by `brightness`, then mixes the colour with white: `pale` is the share of white. */
export function adjustBrightness(rgb: string, brightness: number, pale = 0): string {
  const channels = rgb.split(',').map((channel) => Math.min(255, Number(channel) * brightness));
  return channels.map((channel) => Math.round(channel + (255 - channel) * pale)).join(', ');
}

export function addColourStops(gradient: CanvasGradient, stops: readonly ColourStop[]): CanvasGradient {
  for (const [at, rgb, alpha] of stops) gradient.addColorStop(at, rgba(rgb, alpha));
  return gradient;
}

/** Returns the gradient stops for a colour that fades from the opacity `alpha` to transparent. */
export const createFadingStops = (rgb: string, alpha: number): ColourStop[] => [
  [0, rgb, alpha],
  [1, rgb, 0],
];

/** Fills a rectangle at the canvas's upper left corner with a gradient from top to bottom. */
export function fillDownwardGradient(
  pen: CanvasContext,
  width: number,
  height: number,
  stops: readonly ColourStop[],
): void {
  pen.fillStyle = addColourStops(pen.createLinearGradient(0, 0, 0, height), stops);
  pen.fillRect(0, 0, width, height);
}

export const createPath = (outline: string): Path2D => new Path2D(outline);

export function fillDisc(pen: CanvasContext, x: number, y: number, radius: number): void {
  pen.beginPath();
  pen.arc(x, y, radius, 0, FULL_TURN);
  pen.fill();
}

/** Adds a circle to the current path without filling it, so that many circles can be filled at once. */
export function addDisc(pen: CanvasContext, x: number, y: number, radius: number): void {
  pen.moveTo(x + radius, y);
  pen.arc(x, y, radius, 0, FULL_TURN);
}

/** Fills a circle with a gradient that begins at the radius `inner` and ends at `outer`. */
export function fillGlow(
  pen: CanvasContext,
  x: number,
  y: number,
  inner: number,
  outer: number,
  stops: readonly ColourStop[],
): void {
  pen.fillStyle = addColourStops(pen.createRadialGradient(x, y, inner, x, y, outer), stops);
  fillDisc(pen, x, y, outer);
}

/** Adds a line through the points, given as x, y, x, y …, to the current path. */
export function addLine(pen: CanvasContext, ...points: number[]): void {
  for (let at = 0; at < points.length; at += 2) pen[at ? 'lineTo' : 'moveTo'](points[at] ?? 0, points[at + 1] ?? 0);
}

/**
 * Runs `paint` with the canvas's origin moved to `x` and `y`, rotated by `radians` and scaled. Restores the canvas's
 * state afterwards, even if `paint` throws.
 */
export function drawAt(
  pen: CanvasContext,
  x: number,
  y: number,
  radians: number,
  paint: () => void,
  scaleX = 1,
  scaleY = 1,
): void {
  pen.save();
  pen.translate(x, y);
  pen.rotate(radians);
  pen.scale(scaleX, scaleY);
  try {
    paint();
  } finally {
    pen.restore();
  }
}

/** Draws a square picture with its centre at the origin. */
export function drawCentred(pen: CanvasContext, picture: CanvasPicture, side: number, alpha: number): void {
  pen.globalAlpha = alpha;
  pen.drawImage(picture, -side / 2, -side / 2, side, side);
}

/**
 * Runs `paint` so that its colours add light to what is below. In light mode that would be invisible on pale pages, so
 * the colours are painted normally.
 */
export function drawAsLight(pen: CanvasContext, light: boolean, paint: () => void): void {
  pen.save();
  if (!light) pen.globalCompositeOperation = 'lighter';
  paint();
  pen.restore();
}

/** Returns a new canvas on which `paint` has drawn a picture, so that many frames can copy it. */
export function createPicture(width: number, height: number, paint: (pen: CanvasContext) => void): CanvasPicture {
  const { canvas, ctx } = createSurface(width, height);
  paint(ctx);
  return canvas;
}

/**
 * Short functions for drawing on a canvas, shared by all animated themes. A colour is written as its three channels:
 * "255, 214, 130".
 */
import { createSurface } from './surfaces';
import { TURN } from './chance';

export type Pen = CanvasRenderingContext2D;
export type Picture = HTMLCanvasElement;
export type Stop = readonly [at: number, rgb: string, alpha: number];

export const WHITE = '255, 255, 255';

export const rgba = (rgb: string, alpha: number): string => `rgba(${rgb}, ${alpha})`;

/** Multiplies every channel by `brightness`, then mixes the colour with white: `pale` is the share of white. */
export function shade(rgb: string, brightness: number, pale = 0): string {
  const channels = rgb.split(',').map((channel) => Math.min(255, Number(channel) * brightness));
  return channels.map((channel) => Math.round(channel + (255 - channel) * pale)).join(', ');
}

export function stopped(gradient: CanvasGradient, stops: readonly Stop[]): CanvasGradient {
  for (const [at, rgb, alpha] of stops) gradient.addColorStop(at, rgba(rgb, alpha));
  return gradient;
}

/** The gradient stops of one colour that fades to transparent. */
export const fading = (rgb: string, alpha: number): Stop[] => [
  [0, rgb, alpha],
  [1, rgb, 0],
];

/** Fills a rectangle at the canvas's upper left corner with a gradient from top to bottom. */
export function wash(pen: Pen, width: number, height: number, stops: readonly Stop[]): void {
  pen.fillStyle = stopped(pen.createLinearGradient(0, 0, 0, height), stops);
  pen.fillRect(0, 0, width, height);
}

export const pathOf = (outline: string): Path2D => new Path2D(outline);

export function disc(pen: Pen, x: number, y: number, radius: number): void {
  pen.beginPath();
  pen.arc(x, y, radius, 0, TURN);
  pen.fill();
}

/** Adds a circle to the current path, so that many circles are filled at once. */
export function dot(pen: Pen, x: number, y: number, radius: number): void {
  pen.moveTo(x + radius, y);
  pen.arc(x, y, radius, 0, TURN);
}

/** Fills a circle with a gradient that begins at the radius `inner` and ends at `outer`. */
export function glow(pen: Pen, x: number, y: number, inner: number, outer: number, stops: readonly Stop[]): void {
  pen.fillStyle = stopped(pen.createRadialGradient(x, y, inner, x, y, outer), stops);
  disc(pen, x, y, outer);
}

/** Adds a line through the points, given as x, y, x, y …, to the current path. */
export function line(pen: Pen, ...points: number[]): void {
  for (let at = 0; at < points.length; at += 2) pen[at ? 'lineTo' : 'moveTo'](points[at] ?? 0, points[at + 1] ?? 0);
}

/**
 * Runs `paint` with the origin moved to a point, rotated by `turn` radians and scaled. Restores the canvas's state
 * afterwards, even if `paint` throws.
 */
export function placed(
  pen: Pen,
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
export function stamp(pen: Pen, picture: Picture, side: number, alpha: number): void {
  pen.globalAlpha = alpha;
  pen.drawImage(picture, -side / 2, -side / 2, side, side);
}

/**
 * Runs `paint` so that its colours add light to what is below. In light mode that would be invisible on pale pages, so
 * the colours are painted normally.
 */
export function shining(pen: Pen, light: boolean, paint: () => void): void {
  pen.save();
  if (!light) pen.globalCompositeOperation = 'lighter';
  paint();
  pen.restore();
}

/** Paints a picture once on a canvas of its own, to be drawn many times. */
export function picture(width: number, height: number, paint: (pen: Pen) => void): Picture {
  const { canvas, ctx } = createSurface(width, height);
  paint(ctx);
  return canvas;
}

/** The few strokes of which skies and scenes are made. A colour is three channels in a text: "255, 214, 130". */
import { createSurface } from './surfaces';
import { TURN } from './chance';

export type Pen = CanvasRenderingContext2D;
export type Picture = HTMLCanvasElement;
export type Stop = readonly [at: number, rgb: string, alpha: number];

export const WHITE = '255, 255, 255';

export const rgba = (rgb: string, alpha: number): string => `rgba(${rgb}, ${alpha})`;

/** Every channel times `brightness`, then `pale` of the way to white. */
export function shade(rgb: string, brightness: number, pale = 0): string {
  const channels = rgb.split(',').map((channel) => Math.min(255, Number(channel) * brightness));
  return channels.map((channel) => Math.round(channel + (255 - channel) * pale)).join(', ');
}

export function stopped(gradient: CanvasGradient, stops: readonly Stop[]): CanvasGradient {
  for (const [at, rgb, alpha] of stops) gradient.addColorStop(at, rgba(rgb, alpha));
  return gradient;
}

/** One colour that thins out to nothing. */
export const fading = (rgb: string, alpha: number): Stop[] => [
  [0, rgb, alpha],
  [1, rgb, 0],
];

/** From the top edge down. */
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

/** Adds a disc to a path that holds many. */
export function dot(pen: Pen, x: number, y: number, radius: number): void {
  pen.moveTo(x + radius, y);
  pen.arc(x, y, radius, 0, TURN);
}

export function glow(pen: Pen, x: number, y: number, inner: number, outer: number, stops: readonly Stop[]): void {
  pen.fillStyle = stopped(pen.createRadialGradient(x, y, inner, x, y, outer), stops);
  disc(pen, x, y, outer);
}

/** Adds a line through the points, given as x, y, x, y …, to the path. */
export function line(pen: Pen, ...points: number[]): void {
  for (let at = 0; at < points.length; at += 2) pen[at ? 'lineTo' : 'moveTo'](points[at] ?? 0, points[at + 1] ?? 0);
}

/** Paints around a point, turned and stretched, and leaves the pen as it was, also after a failure. */
export function placed(pen: Pen, x: number, y: number, turn: number, paint: () => void, across = 1, down = 1): void {
  pen.save();
  pen.translate(x, y);
  pen.rotate(turn);
  pen.scale(across, down);
  try {
    paint();
  } finally {
    pen.restore();
  }
}

/** A square picture around the origin. */
export function stamp(pen: Pen, square: Picture, side: number, alpha: number): void {
  pen.globalAlpha = alpha;
  pen.drawImage(square, -side / 2, -side / 2, side, side);
}

/** Light adds up on a dark page; on a light one it would vanish, and is painted plainly. */
export function shining(pen: Pen, light: boolean, paint: () => void): void {
  pen.save();
  if (!light) pen.globalCompositeOperation = 'lighter';
  paint();
  pen.restore();
}

export function picture(width: number, height: number, paint: (pen: Pen) => void): Picture {
  const { canvas, ctx } = createSurface(width, height);
  paint(ctx);
  return canvas;
}

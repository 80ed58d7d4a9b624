/**
 * The dimensions of the trade card, and functions for drawing on its canvas. Lengths are in the card's own units, of
 * which each is `PIXELS_PER_UNIT` pixels long.
 */
import { addAlpha } from '../../foundation/pictures/colors';
import { FULL_TURN } from '../stage/random';

/** The card's width. */
export const CARD_WIDTH = 720;
/** The number of pixels per unit. It is greater than 1, so that the shared picture is sharp. */
export const PIXELS_PER_UNIT = 1.5;
/** The height of the scene at the card's top. */
export const SCENE_HEIGHT = 330;
/** The margin at the card's sides. */
export const CARD_PADDING = 44;

export type CardContext = CanvasRenderingContext2D;
export type CanvasPaint = string | CanvasGradient;
export type CardColorStop = readonly [offset: number, color: string];
export type Point = readonly [x: number, y: number];
/**
 * Returns a random number between `from` and `to`, which are 0 and 1 by default. The sequence of the numbers depends
 * only on the generator's seed.
 */
export type Random = (from?: number, to?: number) => number;

export const CLEAR = 'rgba(0,0,0,0)';

/**
 * Creates a generator whose numbers depend only on `text`, so one trade always gets the same rain, leaves and confetti.
 */
export function createRandomFromText(text: string): Random {
  const modulus = 2147483647;
  let seed = 7;
  for (let at = 0; at < text.length; at++) seed = (seed * 31 + text.charCodeAt(at)) % modulus;
  return (from = 0, to = 1) => {
    seed = (seed * 16807) % modulus;
    return from + ((to - from) * seed) / modulus;
  };
}

/** Returns the colour at `index`. After the last colour, the list starts again from the first. */
export function getColorInTurn(colors: readonly string[], index: number): string {
  return colors[index % colors.length] ?? CLEAR;
}

/** Runs `work` and restores the canvas's settings afterwards, even if `work` throws. */
export function withSavedState(context: CardContext, work: () => void): void {
  context.save();
  try {
    work();
  } finally {
    context.restore();
  }
}

/** Runs `work` with additive blending, so that everything that it draws brightens the picture. */
export function drawAsLight(context: CardContext, work: () => void): void {
  withSavedState(context, () => {
    context.globalCompositeOperation = 'lighter';
    work();
  });
}

/** Runs `work` with a soft glow around everything that it draws. */
export function drawWithGlow(context: CardContext, color: string, blur: number, work: () => void): void {
  withSavedState(context, () => {
    context.shadowColor = color;
    context.shadowBlur = blur;
    work();
  });
}

export function addColorStops(gradient: CanvasGradient, stops: readonly CardColorStop[]): CanvasGradient {
  for (const [offset, color] of stops) gradient.addColorStop(offset, color);
  return gradient;
}

export function createGradientWithStops(
  context: CardContext,
  x0: number,
  y0: number,
  x1: number,
  y1: number,
  stops: readonly CardColorStop[],
): CanvasGradient {
  return addColorStops(context.createLinearGradient(x0, y0, x1, y1), stops);
}

/** Returns the stops of a gradient from the colour `first` to the colour `last`, with the stops `between` them. */
export function createFadeStops(first: string, last: string, ...between: CardColorStop[]): CardColorStop[] {
  return [[0, first], ...between, [1, last]];
}

export function fillRectangle(
  context: CardContext,
  paint: CanvasPaint,
  x: number,
  y: number,
  w: number,
  h: number,
): void {
  context.fillStyle = paint;
  context.fillRect(x, y, w, h);
}

/** Fills the card's whole width between two heights, with one colour or a gradient from top to bottom. */
export function fillBand(
  context: CardContext,
  paint: string | readonly CardColorStop[],
  top = 0,
  bottom = SCENE_HEIGHT,
): void {
  fillRectangle(
    context,
    typeof paint === 'string' ? paint : createGradientWithStops(context, 0, top, 0, bottom, paint),
    0,
    top,
    CARD_WIDTH,
    bottom - top,
  );
}

export function fillPath(context: CardContext, paint: CanvasPaint): void {
  context.fillStyle = paint;
  context.fill();
}

export function strokePath(context: CardContext, paint: CanvasPaint, width: number): void {
  context.strokeStyle = paint;
  context.lineWidth = width;
  context.stroke();
}

/**
 * Begins a path in the form of a rounded rectangle. Like `traceOval` and `tracePolyline`, this function draws nothing
 * itself: the caller fills, strokes or clips the path.
 */
export function traceRoundedRectangle(
  context: CardContext,
  x: number,
  y: number,
  w: number,
  h: number,
  r: number,
): void {
  context.beginPath();
  context.roundRect(x, y, w, h, r);
}

export function traceOval(context: CardContext, x: number, y: number, rx: number, ry = rx): void {
  context.beginPath();
  context.ellipse(x, y, rx, ry, 0, 0, FULL_TURN);
}

export function tracePolyline(context: CardContext, points: readonly Point[]): void {
  context.beginPath();
  for (const [x, y] of points) context.lineTo(x, y);
}

export function fillDisc(context: CardContext, paint: CanvasPaint, x: number, y: number, r: number): void {
  traceOval(context, x, y, r);
  fillPath(context, paint);
}

export function drawSoftGlow(
  context: CardContext,
  x: number,
  y: number,
  r: number,
  color: string,
  alpha: number,
): void {
  const stops = createFadeStops(addAlpha(color, alpha), addAlpha(color, 0), [0.45, addAlpha(color, 0.35 * alpha)]);
  fillRectangle(
    context,
    addColorStops(context.createRadialGradient(x, y, 0, x, y, r), stops),
    x - r,
    y - r,
    2 * r,
    2 * r,
  );
}

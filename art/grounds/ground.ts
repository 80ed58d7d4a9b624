// What all backdrops share. They are 2600 × 1500 units, with the horizon at y = 560 and the landmark at x 760 to 1010,
// where neither a wide window nor a phone has text. The sky at the left, behind the portfolio's total, is calm.
import { createChance, type Chance } from '../brush/chance';
import { withAlpha } from '../brush/colour';
import { points, polygon, type Point } from '../brush/outlines';
import { drawBlurred, createCanvas, getPixels, withSettings, type Paint, type CanvasContext } from '../brush/paper';
import { fillOutline } from '../brush/strokes';

export const [WIDTH, HEIGHT, LINE] = [2600, 1500, 560];

/** What the functions need to paint one backdrop. */
export interface Ground {
  pen: CanvasContext;
  random: Chance;
  night: boolean;
  /** Returns the first value for dark mode, the second for light mode. */
  by<Value>(night: Value, day: Value): Value;
}

export const createGround = (night: boolean, seed: number, scale = 1): Ground => ({
  pen: createCanvas(WIDTH, HEIGHT, scale),
  random: createChance(seed),
  night,
  by: (dark, light) => (night ? dark : light),
});

/** A gradient whose stops are written "0 #000000, .5 #ffffff". */
export function createGradient(pen: CanvasContext, from: Point, to: Point, stops: string): CanvasGradient {
  const paint = pen.createLinearGradient(...from, ...to);
  for (const [offset, colour = ''] of stops.split(', ').map((stop) => stop.split(' ')))
    paint.addColorStop(Number(offset), colour);
  return paint;
}

export function fillRectangle(
  pen: CanvasContext,
  x: number,
  y: number,
  width: number,
  height: number,
  paint: Paint,
): void {
  pen.fillStyle = paint;
  pen.fillRect(x, y, width, height);
}

export function fillBand(pen: CanvasContext, x: number, y: number, width: number, height: number, stops: string): void {
  fillRectangle(pen, x, y, width, height, createGradient(pen, [0, y], [0, y + height], stops));
}

export const paintSky = (pen: CanvasContext, stops: string): void => fillBand(pen, 0, 0, WIDTH, LINE, stops);
export const paintFloor = (pen: CanvasContext, stops: string): void =>
  fillBand(pen, 0, LINE, WIDTH, HEIGHT - LINE, stops);

/** Fills a polygon whose corners are written "x,y x,y …". */
export const fillPolygon = (pen: CanvasContext, corners: string, paint: Paint): void =>
  fillOutline(pen, polygon(points(corners)), paint);

/** A line with square ends. */
export function strokeLine(pen: CanvasContext, outline: string, lineWidth: number, strokeStyle: Paint): void {
  withSettings(pen, { lineWidth, strokeStyle }, () => pen.stroke(new Path2D(outline)));
}

export function fillOval(pen: CanvasContext, [x, y]: Point, [rx, ry]: Point, paint: Paint, turn = 0): void {
  pen.fillStyle = paint;
  pen.beginPath();
  pen.ellipse(x, y, rx, ry, turn, 0, 2 * Math.PI);
  pen.fill();
}

export const fillDisc = (pen: CanvasContext, x: number, y: number, radius: number, paint: Paint): void =>
  fillOval(pen, [x, y], [radius, radius], paint);

export function fillBlurredOval(
  pen: CanvasContext,
  centre: Point,
  radii: Point,
  colour: string,
  alpha: number,
  blur = 8,
): void {
  drawBlurred(pen, blur, () => fillOval(pen, centre, radii, withAlpha(colour, alpha)));
}

/** Fills land from the horizon up to the height that `top` returns for every `step` units. */
export function paintLand(pen: CanvasContext, step: number, colour: string, top: (x: number) => number): void {
  const crest: Point[] = [];
  for (let x = 0; x <= WIDTH; x += step) crest.push([x, top(x)]);
  fillOutline(pen, polygon([[0, LINE], ...crest, [WIDTH, LINE]]), colour);
}

/** Mirrors what is above the horizon in rippled water. */
export function paintReflection(pen: CanvasContext, squash: number, alpha: number, length: number): void {
  const above = createCanvas(WIDTH, LINE);
  above.drawImage(pen.canvas, 0, 0);
  for (let y = 0; y < length; y += 2) {
    const ripple = (Math.sin(y * 0.4) + 0.7 * Math.sin(y * 0.17)) * (1 + y * 0.04);
    withSettings(pen, { globalAlpha: alpha * (1 - y / length) ** 1.2 }, () =>
      pen.drawImage(above.canvas, 0, LINE - 1 - y * squash, WIDTH, 1.4, ripple, LINE + y, WIDTH, 2.2),
    );
  }
}

/** Adds a little noise at the end, so that the gradients have no visible steps. */
export function addGrain({ pen, random }: Ground, strength = 2): HTMLCanvasElement {
  const image = getPixels(pen);
  const { data } = image;
  for (let at = 0; at < data.length; at += 4) {
    const grain = (random() - 0.5) * strength;
    for (let channel = at; channel < at + 3; channel++) data[channel] = (data[channel] ?? 0) + grain;
  }
  pen.putImageData(image, 0, 0);
  return pen.canvas;
}

// Makes pictures look like engravings. Scenes are painted in tones that have a direction; `printPlate` turns the tones
// into lines.
import { getCloudNoise, noise } from '../brush/chance';
import { clamp, ease, parseHexColour } from '../brush/colour';
import { radians, type Point } from '../brush/outlines';
import { halveSize, createCanvas, getPixels, type Paint, type CanvasContext } from '../brush/paper';
import { createGradient, fillOutline, strokeOutline } from '../brush/strokes';

export const INK = '#1E1812';
export const [LEVEL, SLANT, UPRIGHT] = [0, 130, 90];

/** A tone as a colour: red holds the darkness (0 to 1), green the direction of the lines in degrees. */
export const encodeTone = (darkness: number, direction = LEVEL): string => `rgb(${darkness * 255} ${direction} 0)`;

export const createToneGradient = (
  pen: CanvasContext,
  from: Point,
  to: Point,
  darkness: number[],
  direction: number,
): Paint =>
  createGradient(
    pen,
    from,
    to,
    darkness.map((step) => encodeTone(step, direction)),
  );

export const strokeInk = (pen: CanvasContext, outline: string, width = 0.8): void =>
  strokeOutline(pen, outline, width, encodeTone(1));

/** Fills a shape and draws a line around it. */
export function paintOutlinedShape(pen: CanvasContext, outline: string, paint: Paint, width = 0.8): void {
  strokeOutline(pen, outline, 2 * width, encodeTone(1));
  fillOutline(pen, outline, paint);
}

const SCALE = 2;

/** Creates a canvas with a sky of horizontal lines, darkest where `gloom` says so. Clouds are left white. */
export function createPlate(width: number, height: number, gloom: (x: number, y: number) => number): CanvasContext {
  const sky = createCanvas(width, height);
  const image = getPixels(sky);
  for (let at = 0; at < width * height; at++) {
    const [x, y] = [at % width, Math.floor(at / width)];
    const cloud = ease(0.46, 0.62, getCloudNoise(x / 120 + 3, y / 48 + 5));
    image.data.set([255 * gloom(x, y) * (1 - cloud), LEVEL, 0, 255], 4 * at);
  }
  sky.putImageData(image, 0, 0);
  const pen = createCanvas(width, height, SCALE);
  pen.drawImage(sky.canvas, 0, 0);
  return pen;
}

/** How much of a pixel is covered by parallel lines, which take up `weight` of the paper. */
function lines(x: number, y: number, direction: number, pitch: number, weight: number): number {
  const across = (y * Math.cos(radians(direction)) - x * Math.sin(radians(direction)) + noise(x / 46, y / 46)) / pitch;
  const fromMiddle = Math.abs(across - Math.round(across));
  return clamp((weight / 2 - fromMiddle) * pitch + 0.5) * ease(0.02, 0.09, weight);
}

/**
 * Draws the lines on a transparent background. They get wider in dark areas and cross in the darkest ones. They fade
 * out toward the edges, over the margins given for the sides and for the bottom.
 */
export function printPlate(pen: CanvasContext, pitch: number, [side, bottom]: Point): HTMLCanvasElement {
  const image = getPixels(pen);
  const { data, width, height } = image;
  const ink = parseHexColour(INK);
  for (let at = 0; at < width * height; at++) {
    const [x, y] = [at % width, Math.floor(at / width)];
    const ragged = 0.7 + 0.6 * noise(x / 90, y / 14);
    const kept = ease(0, side * SCALE * ragged, Math.min(x, width - x)) * ease(0, bottom * SCALE * ragged, height - y);
    const darkness = ((data[4 * at] ?? 0) / 255) * kept;
    const direction = data[4 * at + 1] ?? 0;
    const first = lines(x, y, direction, pitch * SCALE, Math.min(darkness, 0.52));
    const crossing = lines(x, y, direction + 52, pitch * SCALE, clamp((darkness - 0.52) / 0.48));
    data.set(ink, 4 * at);
    data[4 * at + 3] = 255 * Math.max(first, crossing, ease(0.8, 0.98, darkness));
  }
  pen.putImageData(image, 0, 0);
  return halveSize(pen).canvas;
}

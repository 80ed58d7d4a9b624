/** Drawing functions that the moving parts of the city share: polygons, lines, rings and waves. */
import { addLine, type CanvasContext } from '../../stage/canvas';
import { type Random, FULL_TURN } from '../../stage/random';
import { createSeededRandom } from '../../scene/seeded-random';

/** Fills the polygon whose corners are given as x, y, x, y … */
export function fillPolygon(pen: CanvasContext, fill: string | CanvasGradient, ...points: number[]): void {
  pen.beginPath();
  addLine(pen, ...points);
  pen.closePath();
  pen.fillStyle = fill;
  pen.fill();
}

export function strokePolyline(pen: CanvasContext, colour: string, width: number, ...points: number[]): void {
  pen.beginPath();
  addLine(pen, ...points);
  pen.strokeStyle = colour;
  pen.lineWidth = width;
  pen.stroke();
}

export function fillRectangle(
  pen: CanvasContext,
  fill: string | CanvasGradient,
  x: number,
  y: number,
  width: number,
  height: number,
): void {
  pen.fillStyle = fill;
  pen.fillRect(x, y, width, height);
}

/** Draws the ring that a raindrop makes on water. `across` and `up` are its horizontal and vertical radius. */
export function drawRing(pen: CanvasContext, colour: string, x: number, y: number, across: number, up: number): void {
  pen.beginPath();
  pen.ellipse(x, y, across, up, 0, 0, FULL_TURN);
  pen.strokeStyle = colour;
  pen.lineWidth = 1;
  pen.stroke();
}

/**
 * Creates a generator of random numbers from a seed, which is scrambled first. Otherwise neighbouring seeds would give
 * almost the same first number, and the rings of raindrops would lie in one row.
 */
export function createScrambledRandom(seed: number): Random {
  return createSeededRandom(Math.imul(seed, seed + 1_234_567) ^ Math.imul(seed, 0x9e3779b1));
}

/** Returns the points of a water surface across the window, as x, y, x, y … `heightAt` returns the y for an x. */
export function createWaveLine(width: number, step: number, heightAt: (x: number) => number): number[] {
  const points: number[] = [];
  for (let x = 0; x < width + step; x += step) points.push(x, heightAt(x));
  return points;
}

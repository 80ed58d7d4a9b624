/** What the city's moving things are drawn with. */
import { line, type Pen } from '../../stage/brush';
import { type Random, TURN } from '../../stage/chance';
import { seeded } from '../../scene/seeded';

/** Through the points x, y, x, y … */
export function polygon(pen: Pen, fill: string | CanvasGradient, ...points: number[]): void {
  pen.beginPath();
  line(pen, ...points);
  pen.closePath();
  pen.fillStyle = fill;
  pen.fill();
}

export function polyline(pen: Pen, colour: string, width: number, ...points: number[]): void {
  pen.beginPath();
  line(pen, ...points);
  pen.strokeStyle = colour;
  pen.lineWidth = width;
  pen.stroke();
}

export function block(
  pen: Pen,
  fill: string | CanvasGradient,
  x: number,
  y: number,
  width: number,
  height: number,
): void {
  pen.fillStyle = fill;
  pen.fillRect(x, y, width, height);
}

/** A raindrop's ring on water. */
export function ring(pen: Pen, colour: string, x: number, y: number, across: number, up: number): void {
  pen.beginPath();
  pen.ellipse(x, y, across, up, 0, 0, TURN);
  pen.strokeStyle = colour;
  pen.lineWidth = 1;
  pen.stroke();
}

/** Seeds that lie close together begin with nearly the same draw, which would set all rings of a moment in one row. */
export function scattered(seed: number): Random {
  return seeded(Math.imul(seed, seed + 1_234_567) ^ Math.imul(seed, 0x9e3779b1));
}

/** The points of a water's edge across the window. */
export function waveline(width: number, step: number, heightAt: (x: number) => number): number[] {
  const points: number[] = [];
  for (let x = 0; x < width + step; x += step) points.push(x, heightAt(x));
  return points;
}

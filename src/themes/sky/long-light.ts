/** Draws the light of the sun on the ground as a flat ellipse, which is brightest at `x`. */
import type { Air } from './air';
import { fillGlow, drawAt, type CanvasContext } from '../stage/canvas';

const HIGH = 96;

export function drawLongLight(
  pen: CanvasContext,
  { width, horizon, top }: Air,
  x: number,
  rgb: string,
  strength: number,
): void {
  const reach = 0.8 * Math.max(width, 520);
  const light = (): void =>
    fillGlow(pen, 0, 0, 0, reach, [
      [0, rgb, strength],
      [0.45, rgb, 0.5 * strength],
      [1, rgb, 0],
    ]);
  drawAt(pen, x, horizon - top, 0, light, 1, HIGH / reach);
}

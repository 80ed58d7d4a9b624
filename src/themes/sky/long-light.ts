/** The light that a low sun throws over the ground by day, strongest right below the sun. */
import type { Air } from './air';
import { glow, placed, type Pen } from '../stage/brush';

const HIGH = 96;

export function drawLongLight(pen: Pen, { width, horizon, top }: Air, x: number, rgb: string, strength: number): void {
  const reach = 0.8 * Math.max(width, 520);
  const light = (): void =>
    glow(pen, 0, 0, 0, reach, [
      [0, rgb, strength],
      [0.45, rgb, 0.5 * strength],
      [1, rgb, 0],
    ]);
  placed(pen, x, horizon - top, 0, light, 1, HIGH / reach);
}

/** The lights of a very cold day: the low sun in its halo, and glittering ice in the air. */
import type { Air } from '../sky/air';
import { createFadingStops, fillGlow, rgba, WHITE, type CanvasContext } from '../stage/canvas';
import { placeSunOrMoon } from '../sky/page-outlines';
import { randomBetween, FULL_TURN, type Random } from '../stage/random';

/** A piece of glittering ice. `x` and `y` are its position in the area below the top bar, as shares from 0 to 1. */
export interface Glint {
  x: number;
  y: number;
  size: number;
  phase: number;
  rate: number;
}

const HALO = 96;
const RINGS = ['255, 140, 120', '255, 230, 160', '170, 210, 255'];

export function drawSun(pen: CanvasContext, air: Air, light: boolean, k: number): void {
  const { width, sky, cur } = air;
  const { x, y } = placeSunOrMoon(air, 0.84, Math.min(30, 0.26 * sky));
  fillGlow(pen, x, y, 4, 0.54 * Math.max(width, 520), [
    [0, '255, 236, 190', (light ? 0.6 : 0.42) * k],
    [0.25, '255, 214, 160', 0.14 * k],
    [1, '255, 214, 160', 0],
  ]);
  fillGlow(pen, x, y, 0, 40, [
    [0, '255, 252, 236', 0.95 * k],
    [0.26, '255, 252, 236', 0.95 * k],
    [0.4, '255, 232, 170', 0.6 * k],
    [1, '255, 232, 170', 0],
  ]);
  const halo = 0.16 * k * (1 - cur.cloud);
  if (halo <= 0.01) return;
  pen.lineWidth = 5;
  for (const [at, rgb] of RINGS.entries()) {
    pen.beginPath();
    pen.arc(x, y, HALO + 4 * (at - 1), 0, FULL_TURN);
    pen.strokeStyle = rgba(rgb, halo);
    pen.stroke();
  }
  for (const side of [-1, 1]) fillGlow(pen, x + side * HALO, y, 0, 16, createFadingStops('255, 245, 220', 3 * halo));
}

export function createGlints(random: Random): Glint[] {
  return Array.from({ length: 26 }, () => ({
    x: random(),
    y: randomBetween(random, 0, 0.8),
    size: randomBetween(random, 0.9, 1.8),
    phase: randomBetween(random, 0, FULL_TURN),
    rate: randomBetween(random, 0.8, 2.2),
  }));
}

/**
 * Draws the glittering ice in the air as small stars with four points, each of which flashes at its own rate. `k` is
 * the brightness from 0 to 1.
 */
export function drawGlints(
  pen: CanvasContext,
  glints: readonly Glint[],
  { width, height, top, sky }: Air,
  light: boolean,
  k: number,
): void {
  for (const glint of glints) {
    const flash = Math.max(0, Math.sin(glint.phase)) ** 6 * k;
    if (flash < 0.04) continue;
    const [x, y] = [glint.x * width, top + sky + 0.85 * glint.y * (height - top - sky)];
    const reach = 2.6 * glint.size * (0.6 + 0.6 * flash);
    pen.beginPath();
    pen.moveTo(x, y - reach);
    pen.quadraticCurveTo(x, y, x + reach, y);
    pen.quadraticCurveTo(x, y, x, y + reach);
    pen.quadraticCurveTo(x, y, x - reach, y);
    pen.quadraticCurveTo(x, y, x, y - reach);
    pen.fillStyle = rgba(light ? '120, 170, 230' : WHITE, 0.75 * flash);
    pen.fill();
  }
}

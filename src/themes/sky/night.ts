/** The night sky: twinkling stars, and the moon in its real phase. */
import { clamp } from '../../foundation/helpers';
import type { SeasonWeather } from './air';
import { fillDisc, fillGlow, rgba, type CanvasContext } from '../stage/canvas';
import { randomBetween, FULL_TURN, type Random } from '../stage/random';
import { getMoonPhase } from './daytime';

/** A star. `x` and `y` are its position as shares of the width and height of the starry sky. */
export interface Star {
  x: number;
  y: number;
  radius: number;
  phase: number;
  rate: number;
}

export interface Moon {
  x: number;
  y: number;
  halo: { rgb: string; alpha: number; radii: number };
  lit: string;
  rim: string;
  seas: string;
  shadow: string;
}

const RADIUS = 15;
const SEAS = [
  [-4, -3, 3.4],
  [4.5, 3, 2.6],
  [-1.5, 6.5, 2],
  [4.5, -5.5, 1.6],
] as const;

/** Returns how visible the stars and the moon are, from 0 to 1. Twilight and clouds make them fainter. */
export const getStarVisibility = ({ cloud }: SeasonWeather, night: number): number =>
  clamp(1 - 1.15 * cloud, 0, 1) * night;

export function createStars(random: Random, count: number): Star[] {
  return Array.from({ length: count }, () => ({
    x: random(),
    y: random() ** 1.6,
    radius: randomBetween(random, 0.5, 1.5),
    phase: randomBetween(random, 0, FULL_TURN),
    rate: randomBetween(random, 0.6, 2),
  }));
}

export function drawStars(
  pen: CanvasContext,
  stars: readonly Star[],
  band: { width: number; height: number; rgb: string },
  strength: number,
  seconds: number,
): void {
  pen.fillStyle = rgba(band.rgb, 1);
  for (const { x, y, radius, phase, rate } of stars) {
    const twinkle = 0.5 + 0.5 * Math.sin(seconds * rate + phase);
    pen.globalAlpha = strength * (0.35 + 0.45 * twinkle) * (1 - 0.7 * y);
    if (pen.globalAlpha >= 0.03) fillDisc(pen, x * band.width, y * band.height, radius);
  }
  pen.globalAlpha = 1;
}

/**
 * Returns on which side of the moon the shadow lies (−1 is the left, 1 the right), and where the shadow ends, in moon
 * radii to the right of the moon's centre.
 */
export function getMoonShadow(phase: number): { side: number; edge: number } {
  const side = phase < 0.5 ? -1 : 1;
  return { side, edge: -side * Math.cos(FULL_TURN * phase) };
}

/** Paints the shadow on the moon for today's phase. The border between light and shadow is half an ellipse. */
function castShadow(pen: CanvasContext, x: number, y: number): void {
  const { side, edge } = getMoonShadow(getMoonPhase(Date.now()));
  const leftward = side < 0;
  pen.beginPath();
  pen.arc(x, y, RADIUS + 1, -FULL_TURN / 4, FULL_TURN / 4, leftward);
  pen.ellipse(x, y, Math.abs(edge) * (RADIUS + 1), RADIUS + 1, 0, FULL_TURN / 4, -FULL_TURN / 4, edge > 0);
  pen.fill();
}

export function drawMoon(pen: CanvasContext, { x, y, halo, lit, rim, seas, shadow }: Moon, strength: number): void {
  fillGlow(pen, x, y, 0.8 * RADIUS, halo.radii * RADIUS, [
    [0, halo.rgb, halo.alpha * strength],
    [0.3, halo.rgb, 0.4 * halo.alpha * strength],
    [1, halo.rgb, 0],
  ]);
  // Behind clouds only the moon's light is drawn, because a faint disc would look like a coin.
  const unveiled = clamp((strength - 0.1) / 0.3, 0, 1);
  if (!unveiled) return;
  pen.save();
  pen.globalAlpha = Math.min(1, 1.1 * strength) * unveiled;
  const face = pen.createRadialGradient(x - 5, y - 5, 1, x, y, RADIUS);
  face.addColorStop(0, lit);
  face.addColorStop(1, rim);
  pen.fillStyle = face;
  fillDisc(pen, x, y, RADIUS);
  // The path is still that of the moon's disc, so the shadow is clipped to the moon.
  pen.clip();
  pen.fillStyle = seas;
  for (const [right, down, radius] of SEAS) fillDisc(pen, x + right, y + down, radius);
  pen.fillStyle = shadow;
  castShadow(pen, x, y);
  pen.restore();
}

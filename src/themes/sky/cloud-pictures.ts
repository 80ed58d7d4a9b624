/**
 * Draws the clouds from light and dark pictures that are painted in advance, because copying a picture is faster than
 * painting a cloud in every frame.
 */
import { clamp } from '../../foundation/helpers';
import type { Air } from './air';
import {
  fillDisc,
  createFadingStops,
  fillGlow,
  createPicture,
  adjustBrightness,
  addColourStops,
  WHITE,
  type CanvasContext,
  type CanvasPicture,
} from '../stage/canvas';
import { randomBetween, type Random } from '../stage/random';
import { CLOUD, type Cloud } from './clouds';
import type { SkyColours } from './colours';

export interface CloudPictures {
  fair: CanvasPicture[];
  dark: CanvasPicture[];
}

/** The factors for the brightness of a cloud's top and underside, and the opacity of the white highlights on it. */
export interface CloudTint {
  top: number;
  belly: number;
  lights: number;
}

const BASE = 126;
const { width: WIDTH, height: HEIGHT } = CLOUD;

/** Returns how high a cloud is at `x`, from 0 at its ends to 1 in the middle. */
const arch = (x: number): number => Math.sin((Math.PI * x) / WIDTH);

function puffs(pen: CanvasContext, random: Random): void {
  const puff = (x: number, y: number, radius: number): void =>
    fillGlow(pen, x, y, 0, radius, [
      [0, WHITE, 1],
      [0.72, WHITE, 0.9],
      [1, WHITE, 0],
    ]);
  for (let at = 0; at < 9; at++) {
    const x = 62 + 37 * at + randomBetween(random, -12, 12);
    const radius = randomBetween(random, 30, 46) * (0.7 + 0.4 * arch(x));
    puff(x, BASE - 0.4 * radius, radius);
  }
  for (let tower = 0; tower < 6; tower++) {
    const x = randomBetween(random, 120, 300);
    const radius = randomBetween(random, 28, 46) * arch(x);
    puff(x, BASE - radius - randomBetween(random, 14, 34), radius);
  }
}

function cloudPicture(random: Random, { hi, lo }: SkyColours, { top, belly, lights }: CloudTint): CanvasPicture {
  return createPicture(WIDTH, HEIGHT, (pen) => {
    puffs(pen, random);
    pen.globalCompositeOperation = 'destination-out';
    pen.fillStyle = addColourStops(pen.createLinearGradient(0, BASE + 22, 0, BASE - 8), createFadingStops(WHITE, 1));
    pen.fillRect(0, 0, WIDTH, HEIGHT);

    pen.globalCompositeOperation = 'source-atop';
    pen.fillStyle = addColourStops(pen.createLinearGradient(0, 12, 0, BASE + 4), [
      [0, adjustBrightness(hi, top), 1],
      [1, adjustBrightness(lo, belly), 1],
    ]);
    pen.fillRect(0, 0, WIDTH, HEIGHT);
    for (let spot = 0; spot < 5; spot++) {
      const [x, y, radius] = [
        randomBetween(random, 90, 330),
        randomBetween(random, 40, 80),
        randomBetween(random, 26, 44),
      ];
      const light = pen.createRadialGradient(x - 0.3 * radius, y - 0.3 * radius, 0, x, y, radius);
      pen.fillStyle = addColourStops(light, createFadingStops(WHITE, lights));
      fillDisc(pen, x, y, radius);
    }
  });
}

export function createCloudPictures(
  random: Random,
  colours: SkyColours,
  fair: CloudTint,
  dark: CloudTint,
): CloudPictures {
  const shapes = (tint: CloudTint): CanvasPicture[] =>
    Array.from({ length: CLOUD.shapes }, () => cloudPicture(random, colours, tint));
  return { fair: shapes(fair), dark: shapes(dark) };
}

/**
 * Draws the clouds. `light` is whether the backdrop shows its day picture; `flash` is how strongly lightning brightens
 * the clouds, from 0 to 1.
 */
export function drawClouds(
  pen: CanvasContext,
  clouds: readonly Cloud[],
  pictures: CloudPictures,
  { cur, height, sky }: Air,
  light: boolean,
  flash = 0,
): void {
  const dark = clamp(cur.dark, 0, 1);
  for (const { x, y, scale, shape, low, alpha } of clouds) {
    if (low && dark < 0.55) continue;
    const top = low ? y * height : y + 0.5 * Math.max(0, sky - 90);
    const strength = cur.cloud * alpha * (low ? 1.1 * (dark - 0.5) : 1) * (light ? 0.8 : 0.85);
    const coat = (from: CanvasPicture[], share: number): void => {
      const coating = from[shape];
      if (!coating || strength * share <= 0.01) return;
      pen.globalAlpha = strength * share;
      pen.drawImage(coating, x, top, WIDTH * scale, HEIGHT * scale);
    };
    // A low cloud passes in front of the backdrop's houses. The dark picture would look like a stain there, and the
    // fair one at full opacity like mist.
    coat(pictures.fair, low ? 0.6 : 1 - dark);
    if (!low) coat(pictures.dark, dark);
    if (flash > 0.05) coat(pictures.fair, 0.7 * flash);
  }
  pen.globalAlpha = 1;
}

/** The pictures of the clouds. Each is painted once in a light and a dark version and then only copied. */
import { clamp } from '../../foundation/helpers';
import type { Air } from './air';
import { disc, fading, glow, picture, shade, stopped, WHITE, type Pen, type Picture } from '../stage/brush';
import { between, type Random } from '../stage/chance';
import { CLOUD, type Cloud } from './clouds';
import type { Colours } from './colours';

export interface CloudPictures {
  fair: Picture[];
  dark: Picture[];
}

/** The brightness of a cloud's top and of its underside, and how strong the light on it is. */
export interface Tint {
  top: number;
  belly: number;
  lights: number;
}

const BASE = 126;
const { width: WIDTH, height: HEIGHT } = CLOUD;

/** The height of a cloud's outline at `x`; it is greatest in the middle. */
const arch = (x: number): number => Math.sin((Math.PI * x) / WIDTH);

function puffs(pen: Pen, random: Random): void {
  const puff = (x: number, y: number, radius: number): void =>
    glow(pen, x, y, 0, radius, [
      [0, WHITE, 1],
      [0.72, WHITE, 0.9],
      [1, WHITE, 0],
    ]);
  for (let at = 0; at < 9; at++) {
    const x = 62 + 37 * at + between(random, -12, 12);
    const radius = between(random, 30, 46) * (0.7 + 0.4 * arch(x));
    puff(x, BASE - 0.4 * radius, radius);
  }
  for (let tower = 0; tower < 6; tower++) {
    const x = between(random, 120, 300);
    const radius = between(random, 28, 46) * arch(x);
    puff(x, BASE - radius - between(random, 14, 34), radius);
  }
}

function cloudPicture(random: Random, { hi, lo }: Colours, { top, belly, lights }: Tint): Picture {
  return picture(WIDTH, HEIGHT, (pen) => {
    puffs(pen, random);
    pen.globalCompositeOperation = 'destination-out';
    pen.fillStyle = stopped(pen.createLinearGradient(0, BASE + 22, 0, BASE - 8), fading(WHITE, 1));
    pen.fillRect(0, 0, WIDTH, HEIGHT);

    pen.globalCompositeOperation = 'source-atop';
    pen.fillStyle = stopped(pen.createLinearGradient(0, 12, 0, BASE + 4), [
      [0, shade(hi, top), 1],
      [1, shade(lo, belly), 1],
    ]);
    pen.fillRect(0, 0, WIDTH, HEIGHT);
    for (let spot = 0; spot < 5; spot++) {
      const [x, y, radius] = [between(random, 90, 330), between(random, 40, 80), between(random, 26, 44)];
      const light = pen.createRadialGradient(x - 0.3 * radius, y - 0.3 * radius, 0, x, y, radius);
      pen.fillStyle = stopped(light, fading(WHITE, lights));
      disc(pen, x, y, radius);
    }
  });
}

export function cloudPictures(random: Random, colours: Colours, fair: Tint, dark: Tint): CloudPictures {
  const shapes = (tint: Tint): Picture[] =>
    Array.from({ length: CLOUD.shapes }, () => cloudPicture(random, colours, tint));
  return { fair: shapes(fair), dark: shapes(dark) };
}

/** Draws the clouds. Lightning brightens them by `flash`. */
export function drawClouds(
  pen: Pen,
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
    const coat = (from: Picture[], share: number): void => {
      const coating = from[shape];
      if (!coating || strength * share <= 0.01) return;
      pen.globalAlpha = strength * share;
      pen.drawImage(coating, x, top, WIDTH * scale, HEIGHT * scale);
    };
    // A low cloud passes in front of the backdrop's houses, where a dark one would look like a stain and a light one
    // like mist.
    coat(pictures.fair, low ? 0.6 : 1 - dark);
    if (!low) coat(pictures.dark, dark);
    if (flash > 0.05) coat(pictures.fair, 0.7 * flash);
  }
  pen.globalAlpha = 1;
}

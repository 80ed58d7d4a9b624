// What stands in a street: lanterns, railings, trees, and the ground under them.
import type { Point3D } from '../../../src/themes/scene/projection';
import { type Material, rgb, type Surface } from '../tracer/material';
import { clouds, fraction, hash, noise, ease } from '../tracer/noise';
import type { Site } from '../tracer/site';
import { spaceEvenly } from './ornament';
import { drawBlocks, GRANITE, IRON, LANTERN, createPlainMaterial, createLampLight } from './surfaces';

/** A six-sided lantern whose flame is at `head`. */
export function buildLantern(site: Site, [x, y, z]: Point3D, scale = 1): void {
  site.at({ x, y, z, scale }, () => {
    site.turned(LANTERN, '0.13,-0.3 0.25,0.25', { sides: 6 });
    site.turned(IRON, '0,-0.48 0.06,-0.4 0.16,-0.3 0,-0.3', { sides: 6 });
    site.turned(IRON, '0,0.25 0.31,0.25 0.2,0.38 0.07,0.48 0.07,0.55 0,0.72', { sides: 6 });
    site.around(6, () => site.rod(IRON, '0,-0.3,0.15 0,0.25,0.29', 0.013), 30);
  });
}

/** A cast-iron post from `foot` up to `top`. */
export function buildPost(site: Site, foot: number, top: number): void {
  const base = '0.3,0 0.3,0.25 0.22,0.35 0.2,1 0.25,1.08 0.15,1.25 0.17,1.5 0.11,1.8';
  site.at({ y: foot }, () => {
    site.turned(IRON, `${base} 0.06,${top - foot - 0.3} 0.12,${top - foot - 0.2} 0.04,${top - foot}`);
    site.ball(IRON, [0, (top - foot) * 0.6, 0], [0.13, 0.09, 0.13]);
  });
}

/** A curved arm from the post to a lantern. `reach` is its distance from the post, `head` its height. */
export function buildArm(site: Site, reach: number, head: number, scale = 1): void {
  const curl = spaceEvenly(0, 1, 8).map((t): Point3D => [
    reach * Math.sin((t * Math.PI) / 2),
    head - 0.45 * scale - reach * 0.55 * (Math.sin(t * Math.PI * 0.85 + 0.47) + 0.3 * (1 - t)),
    0,
  ]);
  site.rod(IRON, curl, 0.04 * scale);
  buildLantern(site, [reach, head, 0], scale);
}

export interface StreetLamp {
  foot: number;
  head: number;
  /** The number of lower lanterns around the main one. */
  arms?: number;
  scale?: number;
  strength?: number;
}

export function buildStreetLamp(site: Site, { foot, head, arms = 0, scale = 1, strength = 1.2 }: StreetLamp): void {
  buildPost(site, foot, head - 0.45 * scale);
  buildLantern(site, [0, head, 0], scale);
  site.around(arms, () => buildArm(site, 0.72 * scale, head - 0.65 * scale, scale * 0.8));
  site.lamp([0, head, 0], createLampLight(strength), Math.max(4.5, head - foot));
}

/** Iron bars and rings between granite posts, along x from 0. */
export function buildRailing(site: Site, length: number, iron: Material = IRON): void {
  const ring = spaceEvenly(0, 2 * Math.PI, 9).map((angle): Point3D => [
    0.1 * Math.cos(angle),
    0.84 + 0.1 * Math.sin(angle),
    0,
  ]);
  for (let x = 0; x < length - 0.1; x += 3)
    site.at({ x }, () => {
      site.turned(GRANITE, '0.24,0 0.24,0.2 0.2,0.22 0.2,1.05 0.25,1.08 0.25,1.18 0,1.26', { sides: 4 });
      for (const y of [0.1, 0.7, 0.96]) site.box(iron, [0, 3], [y, y + 0.045], [-0.025, 0.025]);
      for (const bar of spaceEvenly(0.32, 2.68, 11))
        site.at({ x: bar }, () => {
          site.block(iron, 0.028, [0.1, 0.7]);
          site.rod(iron, ring, 0.013);
        });
    });
}

const BARK = createPlainMaterial('#40362c');
const LEAVES = ['#55772f', '#668636', '#47692f', '#7a933c'].map(createPlainMaterial);

/** A lime tree with leaves; `leaf` is the size of a leaf as a share of the tree's height. */
export function buildTree(site: Site, height: number, leaf = 0.03): void {
  const { dice } = site;
  const stray = (reach: number): Point3D => {
    const [angle, up] = [dice.between(0, 2 * Math.PI), dice.between(-1, 1)];
    const out = Math.sqrt(1 - up * up) * reach;
    return [out * Math.cos(angle), up * reach, out * Math.sin(angle)];
  };
  site.at({ scale: height }, () => {
    site.rod(BARK, '0,0,0 0.01,0.6,0', 0.025, 0.012);
    for (let bough = 0; bough < 24; bough++) {
      const [x, y, z] = stray(dice.between(0.14, 0.31));
      const green = dice.pick(LEAVES);
      site.rod(
        BARK,
        [
          [0, 0.3, 0],
          [x, y + 0.58, z],
        ],
        0.008,
        0.003,
      );
      for (let i = 0; i < 0.085 / leaf ** 2; i++) {
        const out = stray(dice.between(0.05, 0.13));
        const corners = [0, 1, 2]
          .map(() => stray(leaf))
          .map(([a, b, c]): Point3D => [x + out[0] + a, y + 0.58 + out[1] * 0.8 + b, z + out[2] + c]);
        const normal: Point3D = [x + out[0] * 2, y + out[1] * 2 + 0.1, z + out[2] * 2];
        site.triangle(green, corners, [normal, normal, normal]);
      }
    }
  });
}

export const FLAGSTONES: Material = {
  colour: rgb('#9b928a'),
  wet: 0.7,
  pattern(surface) {
    drawBlocks(surface, surface.z / 1.3, surface.x / 0.9, 0.035, 0.22);
    surface.shade(1 + 0.14 * clouds(surface.x * 0.4, surface.z * 0.4));
  },
};

export const ASPHALT: Material = {
  colour: rgb('#626264'),
  wet: 0.8,
  pattern(surface) {
    const { x, z } = surface;
    const patches = clouds(x * 0.45, z * 0.12, 4);
    const grit = hash(Math.floor(x * 40), Math.floor(z * 40)) - 0.5;
    surface.shade(1 + 0.16 * patches + 0.12 * grit + 0.05 * noise(x * 4, z * 0.05));
    surface.wet = 0.3 + 0.7 * ease(0.5, -0.5, patches);
  },
};

/** Rounded paving stones, `size` metres deep and one and a half times as wide. */
export function drawPavingStones(surface: Surface, x: number, z: number, size: number): void {
  const row = Math.floor(z / size);
  const across = x / (size * 1.5) + hash(row, 7);
  const edge = Math.min(0.5 - Math.abs(fraction(z / size) - 0.5), 1.5 * (0.5 - Math.abs(fraction(across) - 0.5)));
  const proud = ease(0.01, 0.2, edge + 0.03 * noise(x * 22, z * 22));
  const stone = hash(Math.floor(across), row);
  surface.shade((0.45 + 0.55 * proud) * (0.8 + 0.45 * stone + 0.08 * noise(x * 45, z * 45)));
  // The stones are curved: the far half of each faces the sky, so it is lighter than the near half.
  surface.shade(1.16 - 0.2 * fraction(z / size) - 0.12 * fraction(across) + 0.07 * noise(x * 130, z * 130));
  surface.r *= 0.95 + 0.14 * fraction(stone * 17);
  surface.wet *= 0.25 + 0.75 * proud * (0.6 + 0.4 * fraction(stone * 31));
}

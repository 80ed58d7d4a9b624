// The back of a house, toward the courtyard: worn yellow plaster, plain windows, pipes.
import type { Point3D } from '../../../src/themes/scene/projection';
import { type Material, rgb } from '../tracer/material';
import { clouds, noise, ease } from '../tracer/noise';
import type { Pair, Site } from '../tracer/site';
import { buildFlowers } from './furniture';
import { spaceEvenly } from './ornament';
import { buildLantern } from './street';
import { drawBlocks, GREY_ROOF, IRON, createPlainMaterial, createPlaster, createLampLight } from './surfaces';
import { glass, buildSurround } from './windows';

/**
 * Builds the parts of a courtyard wall and adds them to the site passed in. The wall's face is the
 * plane z = 0, with the rooms behind it at negative z, and the parts share TOP as the height of
 * the eaves. `buildWall` leaves openings in its columns and has each one filled with a pane, a
 * surround and a sill. Pipe, door, lamp and chimney are separate pieces in their own local
 * coordinates.
 */
export const SIDE = 4.6;
export const BACK = -10;
export const TOP = 23;

const SILLS = spaceEvenly(5.4, 19.6, 5);
const WINDOW = { half: 0.68, height: 2.1, reveal: 0.24 };
const [REPAINT, DAMP, MORTAR, BRICK] = ['#e0d2b0', '#6c6556', '#bfb29a', '#8f624c'].map((hex) => rgb(hex));
const PLINTH = rgb('#77736e');
const ZINC: Material = { ...createPlaster('#8d9496'), shine: 0.05 };
export const SURROUND = createPlaster('#ece4d2');

export const OLD_PLASTER: Material = {
  colour: rgb('#d9bc88'),
  pattern(surface) {
    const { y } = surface;
    // On a wall along x this sum changes with x and on a side face with z, so one pattern serves
    // both without smearing into stripes.
    const along = surface.x + surface.z;
    surface.tint(REPAINT, 0.55 * ease(0.05, 0.4, clouds(along * 0.3 + 9, y * 0.22, 4)));
    // This noise changes twenty times quicker across than up, which draws it out into tall
    // streaks.
    const runs = clouds(along * 3.2, y * 0.16, 3);
    // Three kinds of damp add up: streaks, the foot of the wall to about 1.7, and the strip from
    // 20.5 to the eaves. `runs` makes the edges of the last two ragged.
    surface.tint(
      DAMP,
      0.45 * ease(-0.1, 0.8, runs) * ease(-0.5, 0.4, noise(along * 0.4, y * 0.3)) +
        0.6 * ease(1.7, 0, y + runs * 0.9) +
        0.3 * ease(20.5, TOP, y + runs * 2),
    );
    surface.shade(1 + 0.13 * clouds(along * 1.6, y * 1.6, 4) + 0.04 * noise(along * 30, y * 30));
    if (y < 0.9) surface.tint(PLINTH, 0.7);
    // Plaster wears off more readily near the ground. At 0.51 the mortar shows faintly, at 0.55
    // strongly, and from 0.62 brick covers it, so patches of brick have a rim of mortar.
    const worn = clouds(along * 0.4 + 3, y * 0.45, 5) + 0.3 * ease(2.2, 0.3, y) - 0.03;
    if (worn > 0.5) surface.tint(MORTAR, worn < 0.515 ? 0.3 : 0.8);
    if (worn < 0.62) return;
    surface.tint(BRICK, 0.85);
    drawBlocks(surface, along / 0.26, y / 0.085, 0.18, 0.5);
  },
};

function buildWindowBox(site: Site, sill: number): void {
  site.box(createPlainMaterial('#7a4a34'), [-0.55, 0.55], [sill, sill + 0.2], [0.05, 0.3]);
  buildFlowers(site, [0, sill + 0.14, 0.22], [0.62, 0.32, 0.2]);
}

function buildWindowAt(site: Site, sill: number): void {
  const { half, height, reveal } = WINDOW;
  // The pane goes to z = -0.2, just in front of the slab with which `buildWall` backs the openings
  // from -0.24. A pane without a glow stays as it is and gets no lamp.
  const pane = glass(site.dice, 0.55);
  // The courtyard's picture is made with a longer exposure than those of the streets, so its rooms are darker to keep
  // their colour.
  site.sheet(
    { ...pane, glow: pane.glow && [pane.glow[0] * 0.6, pane.glow[1] * 0.52, pane.glow[2] * 0.45] },
    [-half, half],
    [sill, sill + height],
    0.04 - reveal,
  );
  buildSurround(site, SURROUND, 'frame', half * 2, [sill, sill + height]);
  site.box(ZINC, [-half - 0.25, half + 0.25], [sill, sill + 0.025], [-reveal, 0.21]);
  if (pane.glow) site.lamp([0, sill + height / 2, 0.45], createLampLight(0.14), 2.8);
  if (sill < 14 && site.dice.chance(0.22)) buildWindowBox(site, sill);
}

/**
 * A wall in the plane z = 0 from `foot` to the eaves, with windows in columns. The columns in `low` begin at the
 * ground.
 */
export function buildWall(site: Site, [from, to]: Pair, foot: number, columns: number[], low: number[] = []): void {
  const { half, height, reveal } = WINDOW;
  const solid = (xs: Pair, ys: Pair) => site.box(OLD_PLASTER, xs, ys, [-reveal, 0]);
  let left = from;
  // `columns` must rise from left to right and stay at least 1.36 apart, since each step fills the
  // wall from the edge of the last opening. With no columns the wall is one solid piece.
  for (const x of columns) {
    solid([left, x - half], [foot, TOP]);
    left = x + half;
    let below = foot;
    // A low column gets one more opening, from 1.5 to 3.6. The numbers in `low` must equal those
    // in `columns` exactly.
    for (const sill of low.includes(x) ? [1.5, ...SILLS] : SILLS) {
      solid([x - half, left], [below, sill]);
      site.at({ x }, () => buildWindowAt(site, sill));
      below = sill + height;
    }
    solid([x - half, left], [below, TOP]);
  }
  solid([left, to], [foot, TOP]);
  site.box(OLD_PLASTER, [from - 1, to + 1], [foot, TOP - 0.1], [-6, -reveal]);
  for (const y of [4.7, 11.8]) site.box(SURROUND, [from, to], [y, y + 0.18], [0, 0.1]);
  site.box(SURROUND, [from, to], [TOP - 0.55, TOP - 0.2], [0, 0.16]);
  site.box(GREY_ROOF, [from, to], [TOP - 0.2, TOP - 0.1], [-1, 0.4]);
}

export function buildDrainpipe(site: Site): void {
  site.rod(
    ZINC,
    [
      [0, 0.22, 0.45],
      [0, 0.5, 0.2],
      [0, TOP - 1.2, 0.2],
      [0, TOP - 0.7, 0.42],
    ],
    0.085,
  );
  // The funnel starts 0.05 below the end of the pipe, so the two overlap, and stands 0.42 from the
  // wall as that end does.
  site.at({ z: 0.42 }, () => site.turned(ZINC, `0.085,${TOP - 0.75} 0.22,${TOP - 0.45} 0.22,${TOP - 0.2}`));
  for (const y of spaceEvenly(1.2, TOP - 2, 12))
    site.at({ z: 0.2 }, () => site.turned(IRON, `0.1,${y} 0.1,${y + 0.05}`));
}

export function buildDoor(site: Site, paint: string): void {
  const wood = createPlaster(paint);
  site.box(createPlainMaterial('#8b857c'), [-0.8, 0.8], [0, 0.14], [0, 0.5]);
  site.box(SURROUND, [-0.7, 0.7], [0, 2.22], [0, 0.04]);
  site.mirrored(() => {
    // One leaf, mirrored: starting at 0.008 leaves a gap of 0.016 in the middle. The handle is
    // made outside the mirroring, so one leaf has it.
    site.box(wood, [0.008, 0.58], [0.14, 2.1], [0, 0.07]);
    for (const ys of [
      [0.3, 0.9],
      [1.05, 1.95],
    ] as const)
      site.box(wood, [0.11, 0.47], ys, [0, 0.1]);
  });
  site.rod(ZINC, '0.06,0.95,0.13 0.06,1.2,0.13', 0.014);
}

export function buildWallLamp(site: Site, head: Point3D, fixing: Point3D): void {
  buildLantern(site, head, 0.6);
  site.rod(IRON, [fixing, [head[0], head[1] + 0.45, head[2]]], 0.018);
  site.lamp(head, createLampLight(0.7), 3);
}

export function buildChimney(site: Site): void {
  site.block(OLD_PLASTER, 1.3, [TOP - 1, TOP + 2.2], 0.7);
  site.block(GREY_ROOF, 1.55, [TOP + 2.2, TOP + 2.35], 0.95);
  site.rod(
    IRON,
    [
      [0, TOP + 2, 0],
      [0, TOP + 5, 0],
    ],
    0.025,
  );
  // The crossbars shorten upward: 1.6, 1.2 and 0.8.
  for (const y of [4, 4.4, 4.8]) site.block(IRON, 5.6 - y, [TOP + y, TOP + y + 0.04], 0.04);
}

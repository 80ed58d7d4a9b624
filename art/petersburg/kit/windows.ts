// Windows: the glass with its bars, the room behind it, and the frame in the wall.
import { type Material, rgb, type Rgb, type Surface } from '../tracer/material';
import { type Dice, fraction, hash, interpolate, ease } from '../tracer/noise';
import type { Pair, Site } from '../tracer/site';

const BARS = rgb('#ddd8cc');
const SHOP_BARS = rgb('#3a2c22');
const CURTAIN = rgb('#9a9486');
const ROOM_LIGHTS = ['#ffb660', '#ffc578', '#ffaa54', '#ffd294', '#ffbe6c', '#ffa050'];

function bars(surface: Surface, colour: Rgb): void {
  surface.tint(colour);
  surface.shine = 0;
  surface.glow = 0.04;
}

function room(surface: Surface, seed: number): void {
  const { u, v } = surface;
  const fromMiddle = Math.abs(u - 0.5);
  if (fromMiddle > 0.44 || v < 0.035 || v > 0.965 || Math.abs(v - 0.7) < 0.018 || (fromMiddle < 0.03 && v < 0.7))
    return bars(surface, BARS);
  const folds = 0.8 + 0.2 * Math.sin(u * 70 + seed);
  const curtained = fromMiddle > interpolate(0.1, 0.6, hash(seed, 1)) + 0.14 * (1 - v);
  if (curtained) surface.tint(CURTAIN, 0.45 * folds);
  surface.shine *= 0.5 + 0.9 * v * hash(seed, 2) + 0.3 * hash(seed, 3);
  surface.glow = curtained ? 0.5 * folds : 0.45 + 0.9 * ease(0.75, 0, Math.hypot(u - hash(seed, 4), v - 0.75));
}

function shop(surface: Surface, seed: number): void {
  const { u, v } = surface;
  if (Math.abs(u - 0.5) > 0.47 || v < 0.04 || Math.abs(v - 0.74) < 0.015 || fraction(u * 2 + 0.02) < 0.04)
    return bars(surface, SHOP_BARS);
  const shelf = Math.floor(v * 6);
  const item = hash(Math.floor(u * 9) + seed, shelf);
  const wares = v < 0.66 && fraction(v * 6) < item * 0.9 && fraction(u * 9) > 0.2;
  if (wares) surface.tint(CURTAIN, 0.4 * item);
  surface.glow = (0.4 + 0.8 * v) * (wares ? 0.25 + 0.4 * fraction(item * 13) : 1);
}

/** Small panes in a dark grid, for openings of any shape. */
function leaded(surface: Surface): void {
  surface.shine *= 0.5;
  if (fraction(surface.along / 0.62) < 0.16 || fraction(surface.y / 0.95) < 0.11) bars(surface, SHOP_BARS);
}

export function glass(dice: Dice, litShare: number, isShop = false): Material {
  const seed = Math.floor(dice.between(0, 1e4));
  return {
    colour: rgb('#2c3033'),
    shine: 0.2,
    glow: dice.chance(litShare) ? rgb(dice.pick(ROOM_LIGHTS), dice.between(0.8, 2)) : undefined,
    pattern: (surface) => (isShop ? shop : room)(surface, seed),
  };
}

/** Points on the upper half of an ellipse, from its right end to its left. */
export function bow(halfWidth: number, rise: number, base: number, steps = 10): Pair[] {
  return Array.from({ length: steps + 1 }, (_, i) => {
    const angle = (Math.PI * i) / steps;
    return [halfWidth * Math.cos(angle), base + rise * Math.sin(angle)];
  });
}

/** The outline of an opening with a round head. */
export function arch(width: number, bottom: number, top: number): Pair[] {
  return [[-width / 2, bottom], [width / 2, bottom], ...bow(width / 2, width / 2, top - width / 2)];
}

/** The outline of a round moulding over an opening whose straight sides end at the height `spring`. */
export function archivolt(radius: number, spring: number, breadth: number): Pair[] {
  return [...bow(radius + breadth, radius + breadth, spring, 14), ...bow(radius, radius, spring, 14).toReversed()];
}

/** The outline of a wall with a round-headed opening that reaches the ground. */
export function gateway(width: number, height: number, radius: number, spring: number): Pair[] {
  const opening: Pair[] = [[radius, 0], ...bow(radius, radius, spring, 24), [-radius, 0]];
  return [...opening, [-width / 2, 0], [-width / 2, height], [width / 2, height], [width / 2, 0]];
}

export type Hood = 'none' | 'frame' | 'shelf' | 'gable' | 'bow' | 'arch';

/** The frame of an opening in the plane z = 0. */
export function buildSurround(site: Site, trim: Material, hood: Hood, width: number, [sill, head]: Pair): void {
  const half = width / 2;
  site.box(trim, [-half - 0.22, half + 0.22], [sill - 0.14, sill], [-0.1, 0.16]);
  if (hood === 'none') return;
  const spring = hood === 'arch' ? head - half : head;
  site.mirrored(() => site.box(trim, [half, half + 0.2], [sill, spring], [-0.05, 0.08]));
  if (hood === 'arch') return site.slab(trim, archivolt(half, spring, 0.2), [-0.05, 0.08]);
  site.box(trim, [-half - 0.2, half + 0.2], [head, head + 0.22], [-0.05, 0.08]);
  if (hood === 'frame') return;
  const reach = half + 0.42;
  site.box(trim, [-reach, reach], [head + 0.38, head + 0.52], [0, 0.3]);
  if (hood === 'bow') site.slab(trim, bow(reach, 0.42, head + 0.52, 6), [0, 0.24]);
  if (hood === 'gable') site.slab(trim, `${-reach},${head + 0.52} ${reach},${head + 0.52} 0,${head + 1}`, [0, 0.24]);
}

/** A window with a round top that is placed on a closed wall at `z`, as on towers. */
export function buildBlindArch(
  site: Site,
  trim: Material,
  width: number,
  [sill, head]: Pair,
  z: number,
  lit = 0,
): void {
  site.slab({ ...glass(site.dice, lit), pattern: leaded }, arch(width, sill, head), [z - 0.3, z + 0.04]);
  site.slab(trim, archivolt(width / 2, head - width / 2, width * 0.17), [z - 0.3, z + 0.18]);
  site.mirrored(() => site.box(trim, [width / 2, width * 0.67], [sill, head - width / 2], [z - 0.3, z + 0.18]));
}

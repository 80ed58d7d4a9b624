// Parts of classical architecture: columns, cornices, pediments, balustrades, domes.
import type { Material, Rgb } from '../tracer/material';
import type { Pair, Site } from '../tracer/site';
import { GOLD, WHITE } from './surfaces';

/** Returns `count` evenly spaced positions from one end to the other. */
export function spaceEvenly(from: number, to: number, count: number): number[] {
  // A single position goes to the middle, because the general formula would divide by count - 1,
  // which is zero. Otherwise both ends are included: 38 to 42 with a count of 3 gives 38, 40 and
  // 42. A count of 0 gives an empty list.
  return Array.from({ length: count }, (_, i) =>
    count === 1 ? (from + to) / 2 : from + ((to - from) * i) / (count - 1),
  );
}

/**
 * The shaft and capital are profiles of "radius,height" pairs turned about the vertical axis, set
 * between two square blocks. The shaft keeps its full radius for the lower third and then narrows
 * to 0.84 of it at the neck.
 */
export function buildColumn(site: Site, shaft: Material, radius: number, [foot, top]: Pair, capital = shaft): void {
  // The capital takes up the last 1.7 radii. With radius 0.42 and top 30.6 the neck lies at
  // 29.886.
  const neck = top - radius * 1.7;
  site.block(capital, radius * 2.6, [foot, foot + radius * 0.5]);
  site.turned(shaft, `${radius},${foot} ${radius},${foot + (neck - foot) / 3} ${radius * 0.84},${neck}`);
  site.turned(capital, `${radius},${neck} ${radius * 0.95},${neck + radius * 0.6} ${radius * 1.3},${top}`);
  site.block(capital, radius * 2.6, [top - radius * 0.35, top]);
}

/** Three steps that project on all sides of a block; `top` is their upper edge. */
export function buildCornice(site: Site, trim: Material, width: number, depth: number, top: number, size = 1): void {
  // Each step starts where the one below ends, so the three fill exactly `size` downwards from
  // `top`. With size 1, a width of 22 grows to 22.3, 22.8 and 23.4.
  site.block(trim, width + 0.3 * size, [top - size, top - 0.45 * size], depth + 0.3 * size);
  site.block(trim, width + 0.8 * size, [top - 0.45 * size, top - 0.22 * size], depth + 0.8 * size);
  site.block(trim, width + 1.4 * size, [top - 0.22 * size, top], depth + 1.4 * size);
}

export function buildPediment(
  site: Site,
  field: Material,
  trim: Material,
  width: number,
  base: number,
  zs: Pair,
): void {
  const half = width / 2;
  // The slope is fixed by the width alone: a width of 18 puts the peak 3.06 above the base.
  const peak = base + width * 0.17;
  const rim = 0.25 + width * 0.014;
  site.slab(field, `${-half},${base} ${half},${base} 0,${peak}`, zs);
  // This outlines only the right half of the sloping trim; the mirrored call supplies the left.
  const rake = `0,${peak} ${half + 0.6},${base} ${half + 0.6},${base + rim} 0,${peak + rim}`;
  site.mirrored(() => site.slab(trim, rake, [zs[0], zs[1] + 0.55]));
  for (const x of spaceEvenly(-half * 0.55, half * 0.55, 11)) {
    // The height shrinks in line with the slope. As the ball is centred one `height` above the
    // base, it rests on the base and reaches at most 0.76 of the field's height at that x, so it
    // stays under the trim.
    const height = (peak - base) * (1 - Math.abs(x) / half) * site.dice.between(0.28, 0.38);
    site.ball(trim, [x, base + height, zs[1]], [width * 0.02, height, 0.25]);
  }
}

export interface Portico {
  columns: number;
  width: number;
  heights: Pair;
  depth: number;
  field: Material;
  shaft?: Material;
  trim?: Material;
  /** The colour of the light behind the columns at night. */
  light?: Rgb;
}

/** Columns under a pediment, in front of the plane z = 0. */
export function buildPortico(site: Site, plan: Portico): void {
  const { columns, width, heights, depth, field, shaft = WHITE, trim = WHITE, light } = plan;
  const [foot, top] = heights;
  // The column height sets the thickness, and the beam follows from that: heights 4 to 12 give a
  // radius of about 0.47 and a beam of about 1.22.
  const radius = (top - foot) / 17;
  const beam = radius * 2.6;
  site.box(field, [-width / 2, width / 2], [0, foot], [0, depth]);
  // The outer columns move in by 1.4 radii because their square blocks reach 1.3 radii from the
  // axis and must not overhang the beam.
  for (const x of spaceEvenly(radius * 1.4 - width / 2, width / 2 - radius * 1.4, columns))
    site.at({ x, z: depth - radius * 1.4 }, () => buildColumn(site, shaft, radius, heights, trim));
  site.box(trim, [-width / 2, width / 2], [top, top + beam], [-2, depth]);
  // With half the beam as its size, the cornice covers the upper half of the beam and ends level
  // with it, where the pediment starts.
  site.at({ z: depth / 2 }, () => buildCornice(site, trim, width, depth, top + beam, beam * 0.5));
  buildPediment(site, field, trim, width, top + beam, [-4, depth - 0.2]);
  if (light)
    for (const x of spaceEvenly(-width * 0.38, width * 0.38, 4))
      site.lamp([x, foot + 1, depth * 0.4], light, (top - foot) * 0.5);
}

/** Along x, standing on y = 0. */
export function buildBalustrade(site: Site, stone: Material, length: number, height = 1.1): void {
  site.block(stone, length, [0, height * 0.15], 0.4);
  site.block(stone, length, [height * 0.85, height], 0.42);
  // There is about one baluster per half unit, with one at each end: a length of 6 gives 12 of
  // them.
  for (const x of spaceEvenly(-length / 2, length / 2, Math.round(length / 0.5)))
    site.at({ x }, () => site.turned(stone, `0.06,0 0.13,${height * 0.35} 0.06,${height}`, { sides: 4 }));
}

export function getDomeProfile(radius: number, base: number, rise = radius): Pair[] {
  // The angles run from 0 to a quarter turn, so the profile climbs from the full radius at `base`
  // to the axis at `base + rise`. Equal radius and rise make a hemisphere.
  return spaceEvenly(0, Math.PI / 2, 11).map((angle) => [radius * Math.cos(angle), base + rise * Math.sin(angle)]);
}

export function buildDome(site: Site, cover: Material, radius: number, base: number, rise = radius): void {
  site.turned(cover, getDomeProfile(radius, base, rise), { sides: 24, smooth: true });
}

/** A gilded ball and cross, standing on y = `base`. */
export function buildCross(site: Site, base: number, height: number): void {
  // The parts are drawn one unit tall and scaled, so `height` is the height of the whole cross.
  site.at({ y: base, scale: height }, () => {
    site.ball(GOLD, [0, 0.08, 0], 0.1);
    site.block(GOLD, 0.055, [0, 1]);
    site.block(GOLD, 0.46, [0.66, 0.715], 0.05);
    site.block(GOLD, 0.22, [0.83, 0.875], 0.05);
  });
}

/** Floodlights on a ring around a tower. */
export function buildFloodlights(site: Site, radius: number, y: number, colour: Rgb, size: number): void {
  site.around(4, () => site.lamp([0, y, radius], colour, size), 45);
}

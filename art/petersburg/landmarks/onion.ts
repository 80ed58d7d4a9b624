// Onion domes: gilded, with a twisted pattern, or with enamel studs.
import { SplineCurve, Vector2 } from 'three';
import { buildCross, spaceEvenly } from '../kit/ornament';
import { GOLD } from '../kit/surfaces';
import { type Material, rgb } from '../tracer/material';
import { fraction } from '../tracer/noise';
import type { Pair, Site, Turning } from '../tracer/site';

const enamel = (hex: string): Material => ({ colour: rgb(hex), shine: 0.14 });
export const BLUE = enamel('#2b72c0');
export const GREEN = enamel('#27986e');
export const IVORY = enamel('#f2eee0');
export const SKY_BLUE = enamel('#58b4d6');

/**
 * Pairs of radius and height for a dome of radius 1, which is widest at height 0.62.
 */
const BULGE = [
  [0.62, 0],
  [0.92, 0.28],
  [1, 0.62],
  [0.84, 1.02],
  [0.46, 1.38],
  [0.18, 1.7],
  [0.05, 2.1],
];
const CURVE = new SplineCurve(BULGE.map(([radius, y]) => new Vector2(radius, y)));
/**
 * `getPointAt` divides the curve by its length, so the rings are evenly spaced however unevenly
 * the points of `BULGE` lie.
 */
const PROFILE = spaceEvenly(0, 1, 49).map((t): Pair => CURVE.getPointAt(t).toArray());

/**
 * The 1200 keeps the index positive, since `falling` can go below zero and `%` would then give a
 * negative place. As a multiple of 3 and 4 it leaves the order of such palettes unshifted.
 */
const cycle = (colours: readonly Material[], index: number) => colours[Math.floor(index + 1200) % colours.length];

/** Twelve spirals run up a dome in each direction. These functions number them. */
const rising = (around: number, up: number) => around * 12 + up * 6;
const falling = (around: number, up: number) => around * 12 - up * 6;
const fromRidge = (place: number) => Math.abs(fraction(place) - 0.5);

export const GILDED: Turning = { sides: 32, smooth: true };

/**
 * A full turn adds 12 to the spiral number, so the number of colours must divide 12 or a seam
 * shows. The relief is lowest, 0.95, at whole numbers, exactly where the colour changes.
 */
export function twisted(colours: readonly Material[]): Turning {
  return {
    sides: 96,
    relief: (around, up) => 0.95 + 0.09 * Math.abs(Math.sin(Math.PI * rising(around, up))),
    paint: (around, up) => cycle(colours, rising(around, up)),
  };
}

export function studded(colours: readonly Material[]): Turning {
  return {
    sides: 96,
    relief: (around, up) => 1.1 - 0.28 * Math.max(fromRidge(rising(around, up)), fromRidge(falling(around, up))),
    // Both floors are constant within a lozenge, so each stud has one colour: 5.3 and 2.8 give 5 -
    // 2 = 3, the fourth of four.
    paint: (around, up) => cycle(colours, Math.floor(rising(around, up)) - Math.floor(falling(around, up))),
  };
}

/** An onion dome. Together with its cross it is 3.3 times as high as its radius. */
export function buildOnion(site: Site, radius: number, base: number, style: Turning): void {
  // Everything inside is measured in radii. The cross starts at 2.05, just below the tip at 2.1,
  // and ends at 3.3.
  site.at({ y: base, scale: radius }, () => {
    site.turned(GOLD, PROFILE, style);
    site.turned(GOLD, '0.7,-0.08 0.74,0 0.66,0.06', { sides: 20 });
    buildCross(site, 2.05, 1.25);
  });
}

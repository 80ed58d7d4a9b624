// The ship with scarlet sails. It floats at the origin and sails toward +x.
import { Vector3 } from 'three';
import { createLampLight, WHITE } from '../kit/surfaces';
import { spaceEvenly } from '../kit/ornament';
import { type Material, rgb } from '../tracer/material';
import { clamp, interpolate } from '../tracer/noise';
import type { Pair, Site } from '../tracer/site';
import type { Point3D } from '../../../src/themes/scene/projection';

/**
 * Adds the ship to a `Site` as panes, rods and lamps, with x along the ship, y up and z across.
 * `buildScarletBrig` runs everything: it lays the hull, raises two square-rigged masts, then adds
 * the triangular sails, the spanker, ropes, flags and lamps. Hull and sails are curved surfaces
 * given by formulas, sampled on a grid, so neighbouring panes meet at equal corners. The ropes and
 * spars between these parts have typed coordinates, so moving a mast or reshaping the hull means
 * changing them too.
 */
const SPAR: Material = { colour: rgb('#6e4a2c') };
const ROPE: Material = { colour: rgb('#3a2f28') };
const DECK: Material = { colour: rgb('#a98456') };
const GILT: Material = { colour: rgb('#d9a24a'), shine: 0.25 };

/** A sail of strips sewn side by side. */
const SAIL: Material = {
  colour: rgb('#b8121a'),
  pattern: (surface) => surface.shade(surface.u < 0.09 ? 0.78 : 1),
};
const PLANKS: Material = {
  colour: rgb('#35231a'),
  pattern: (surface) => surface.shade(Math.abs(surface.v - 0.5) > 0.44 ? 0.6 : 1),
};
const portIn = (surface: { u: number; v: number }): boolean =>
  Math.abs(surface.u - 0.5) < 0.24 && Math.abs(surface.v - 0.5) < 0.34;
const PORTS: Material = {
  colour: rgb('#cf9a4e'),
  pattern: (surface) => surface.shade(portIn(surface) ? 0.12 : 1),
};
/** The cabins' windows are lit. */
const CABINS: Material = {
  colour: rgb('#cf9a4e'),
  glow: createLampLight(2.4),
  pattern(surface) {
    // Both outcomes write `glow`, so the wall between the windows gets an explicit 0 and only the
    // openings shine.
    surface.glow = portIn(surface) ? 1 : 0;
    if (surface.glow) surface.shade(0.3);
  },
};

const HALF_LENGTH = 14;
const STATIONS = 22;
const CABIN_STATIONS = 5;

/** A point of the hull. `along` runs from −1 at the stern to 1 at the bow, `up` from the water to the rail. */
function hullAt(along: number, up: number): Point3D {
  // The beam is full at the middle, keeps three quarters of its width at the stern and shrinks to
  // 0 at the bow. The branch also keeps negative `along` away from the power 2.6, which would give
  // NaN.
  const beam = 3.9 * (along < 0 ? 1 - 0.25 * along ** 2 : 1 - along ** 2.6);
  const rail = 3.5 + (along < 0 ? 1.9 : 1.5) * along ** 2;
  // The side bulges: the factor is 0.8 at the water, about 0.98 at two thirds of the height and
  // 0.93 at the rail.
  const swell = 0.8 + 0.55 * up - 0.42 * up ** 2;
  const rake = along > 0 ? 3 * along ** 5 : -1.1 * along ** 6;
  // The rake is 0 at the water and complete at the rail, so the bow runs from x = 14 below to x =
  // 17 above. `up` must not exceed 1, or the fractional power gives NaN.
  return [HALF_LENGTH * along + rake * (1 - (1 - up) ** 2.2), rail * up, beam * swell];
}

function buildHull(site: Site): void {
  const bands: [Material, Pair][] = [
    [PLANKS, [0, 0.3]],
    [PLANKS, [0.3, 0.5]],
    [PORTS, [0.5, 0.74]],
    [PLANKS, [0.74, 0.94]],
    [GILT, [0.94, 1]],
  ];
  // 22 strips need 23 ends. `side` is hoisted, but it reads `bands` and `ends`, so both must be
  // set before its first call.
  const ends = spaceEvenly(-1, 1, STATIONS + 1);
  site.at({ scale: [1, 1, -1] }, () => side());
  side();
  for (let i = 0; i < STATIONS; i++) {
    // The deck lies at 0.8 of the rail's height and takes its edges from the hull itself, so it
    // meets the sides without a gap and the hull above it forms a low wall.
    const [[x0, y0, z0], [x1, y1, z1]] = [hullAt(ends[i], 0.8), hullAt(ends[i + 1], 0.8)];
    site.pane(DECK, [
      [x0, y0, z0],
      [x1, y1, z1],
      [x1, y1, -z1],
      [x0, y0, -z0],
    ]);
  }

  function side(): void {
    for (const [coat, [low, high]] of bands)
      for (let i = 0; i < STATIONS; i++) {
        const [aft, fore] = [ends[i], ends[i + 1]];
        // Strips count from the stern, so the first five, up to `along` of about −0.55, get lit
        // windows in place of dark ports.
        const material = coat === PORTS && i < CABIN_STATIONS ? CABINS : coat;
        site.pane(material, [hullAt(aft, low), hullAt(fore, low), hullAt(fore, high), hullAt(aft, high)]);
      }
  }
}

/** A sail between four corners, counter-clockwise from the lower left, which the wind blows toward +z. */
function buildSail(site: Site, corners: readonly [Point3D, Point3D, Point3D, Point3D], belly: number, arch = 0): void {
  const [across, up] = [18, 12];
  const [a, b, c, d] = corners;
  function at(u: number, v: number): Point3D {
    // This is 0 at both side edges and 1 halfway, so the edges stay straight between their
    // corners. `u` must stay within 0 to 1, or the base turns negative and the power gives NaN.
    const full = (1 - (2 * u - 1) ** 2) ** 0.8;
    // The sine peaks near half the height. The foot keeps about 45% of the belly and the head 39%,
    // because only the corners are held fast.
    const wind = belly * full * Math.sin(Math.PI * (0.12 + 0.78 * v)) ** 0.8;
    const part = (k: number): number => interpolate(interpolate(a[k], b[k], u), interpolate(d[k], c[k], u), v);
    return [part(0), part(1) + arch * full * (1 - v) ** 2, part(2) + wind];
  }
  // Crosses a small step along `u` with one along `v`, in that order, so that the normal of a flat
  // sail points to +z, the side to which it bulges.
  function normal(u: number, v: number): Point3D {
    const [low, high] = [clamp(v - 0.01, 0.01), clamp(v + 0.01, 0, 0.98)];
    const run = new Vector3(...at(clamp(u + 0.01), v)).sub(new Vector3(...at(clamp(u - 0.01), v)));
    return run.cross(new Vector3(...at(u, high)).sub(new Vector3(...at(u, low)))).toArray();
  }
  for (let i = 0; i < across; i++)
    for (let j = 0; j < up; j++) {
      const [left, right, low, high] = [i / across, (i + 1) / across, j / up, (j + 1) / up];
      const cell: Pair[] = [
        [left, low],
        [right, low],
        [right, high],
        [left, high],
      ];
      // On a triangular sail the upper corners coincide, so a step across has no length at the
      // very top. The normals therefore stop at `v` = 0.97.
      site.pane(
        SAIL,
        cell.map((corner) => at(...corner)),
        cell.map(([u, v]) => normal(u, Math.min(v, 0.97))),
      );
    }
}

/** The height of each horizontal spar above the foot of the lowest sail, and half its width. */
type Rig = readonly (readonly [height: number, half: number])[];
/** By how many degrees the spars are turned. */
const BRACED = 52;

function buildMast(site: Site, x: number, top: number, rig: Rig): void {
  site.rod(SPAR, `${x},2,0 ${x},${top * 0.6},0 ${x},${top},0`, 0.34, 0.1);
  site.at({ x, turn: BRACED }, () => {
    for (const [i, [height, half]] of rig.entries()) {
      // The first entry of a rig has no spar and only sets the foot of the lowest sail. Four
      // entries thus give three spars and three sails.
      if (i > 0) site.rod(SPAR, `${-half - 0.5},${height},0.45 ${half + 0.5},${height},0.45`, 0.15);
      const next = rig[i + 1];
      if (!next) continue;
      const [foot, head] = [height + 0.35, next[0] - 0.1];
      const corners = [
        [-half, foot, 0.5],
        [half, foot, 0.5],
        [next[1], head, 0.5],
        [-next[1], head, 0.5],
      ] as const;
      buildSail(site, corners, 0.42 * half, 0.9);
      // The lamp hangs in front of the bulging side. For a half width of 5.9 it is at z = 5.1,
      // while the sail reaches about 3.
      site.lamp([-half * 0.6, foot + 0.4, 0.45 * half + 2.4], createLampLight(1.5), 5.2);
    }
  });
  // The ropes stay outside the turned block because they run to the hull, which doesn't turn with
  // the spars.
  for (const side of [-1, 1])
    for (const back of [-0.4, -1.5, -2.6]) site.rod(ROPE, `${x + back},3.4,${3.7 * side} ${x},${top * 0.66},0`, 0.045);
}

const FORE: Rig = [
  [5.4, 5.9],
  [12, 5.5],
  [17.6, 4.3],
  [21.4, 3.1],
];
const MAIN: Rig = [
  [5.6, 6.1],
  [13, 5.8],
  [19, 4.6],
  [23.2, 3.3],
];
/** The three corners of each triangular front sail. */
const JIBS: readonly (readonly [Point3D, Point3D, Point3D])[] = [
  [
    [21, 8.4, 0],
    [9.2, 19.6, 0],
    [14.6, 8.6, 0.9],
  ],
  [
    [18, 7.1, 0],
    [8.6, 15.6, 0],
    [11.8, 6.9, 0.9],
  ],
];

export function buildScarletBrig(site: Site): void {
  buildHull(site);
  buildMast(site, 5.6, 24, FORE);
  buildMast(site, -4.4, 26, MAIN);
  site.rod(SPAR, '12,4.4,0 21.4,8.6,0', 0.26, 0.1);
  for (const [tack, head, clew] of JIBS) {
    // The head is given twice, which closes the four-cornered sail to a triangle. Going from clew
    // to tack leads toward +x, so the belly points to +z.
    buildSail(site, [clew, tack, head, head], 1.3);
    site.rod(ROPE, [tack, head], 0.045);
  }
  // These two spars hold the spanker, the sail behind the rear mast.
  site.rod(SPAR, '-4.6,5.2,0 -14.6,5.9,0.6', 0.15);
  site.rod(SPAR, '-4.6,12.4,0 -12.4,15.6,0.6', 0.13);
  const spanker = [
    [-14.2, 6.2, 0.6],
    [-4.9, 5.6, 0],
    [-4.9, 12.2, 0],
    [-12.2, 15.2, 0.6],
  ] as const;
  buildSail(site, spanker, 1.1);
  site.lamp([-9, 6, 5], createLampLight(1.3), 5);
  site.rod(ROPE, '5.6,23,0 -4.4,17,0', 0.045);
  site.rod(ROPE, '5.6,23.4,0 21,8.4,0', 0.045);
  for (const [x, top] of [
    [5.6, 24],
    [-4.4, 26],
  ])
    site.pane(SAIL, [
      [x, top - 0.9, 0],
      [x + 3.4, top - 0.5, 0.5],
      [x + 3.4, top - 0.4, 0.5],
      [x, top, 0],
    ]);
  site.pane(WHITE, [
    [-16.6, 6.4, 0.4],
    [-14.8, 6.2, 0],
    [-14.8, 7.8, 0],
    [-16.6, 8, 0.4],
  ]);
  site.rod(SPAR, '-14.8,4.6,0 -14.8,8,0', 0.07);
  // These lamps hang only on the +z side, well outside the hull, whose half width stays below 4.
  for (const x of spaceEvenly(-11, 11, 6)) site.lamp([x, 3.4, 6.5], createLampLight(0.7), 3.4);
}

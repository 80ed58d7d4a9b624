// A narrow courtyard. Its ground floor has few windows, because the app draws graffiti there.
import {
  BACK,
  buildChimney,
  buildDoor,
  buildDrainpipe,
  OLD_PLASTER,
  SIDE,
  SURROUND,
  TOP,
  buildWall,
  buildWallLamp,
} from '../kit/backyard';
import { buildBench, buildBicycle, buildCat, buildPlanter } from '../kit/furniture';
import { spaceEvenly } from '../kit/ornament';
import type { Point3D } from '../../../src/themes/scene/projection';
import { ASPHALT, buildLantern, drawPavingStones, buildStreetLamp } from '../kit/street';
import { GRANITE, IRON, createLampLight } from '../kit/surfaces';
import { buildTerrace } from '../kit/terrace';
import { archivolt, gateway } from '../kit/windows';
import { type Material, rgb } from '../tracer/material';
import { clouds, ease } from '../tracer/noise';
import type { Site } from '../tracer/site';
import { LAMP_HEADS, PUDDLES } from '../../../src/themes/petersburg/pictured/anchors';
import { type View, WET_STREET } from './view';

/**
 * The z at which the passage opens to the street; its other end is at BACK.
 */
const STREET_SIDE = -16;
const GROUND_FLOOR = 4.7;

const GROUND: Material = {
  colour: rgb('#989fab'),
  wet: 0.6,
  // The asphalt comes first, then irregular patches of paving stones inside the courtyard, and
  // last the puddles, which darken and wet whatever lies below them.
  pattern(surface) {
    ASPHALT.pattern?.(surface);
    const { x, z } = surface;
    if (z > BACK && clouds(x * 0.35 + 4, z * 0.35, 4) > -0.1) drawPavingStones(surface, x, z, 0.16);
    // Distance to the nearest puddle, measured in that puddle's own radii: 1 is the edge of its
    // ellipse, whatever its size.
    const nearest = Math.min(
      ...PUDDLES.map(([px, pz, width, depth]) => Math.hypot((x - px) / width, (z - pz) / depth)),
    );
    // Noise moves the edge in and out, so the puddles aren't plain ellipses.
    const shore = nearest + 0.22 * clouds(x * 1.6, z * 1.6);
    surface.shade(1 - 0.4 * ease(1.5, 1, shore));
    // Blends toward a wetness of 2 instead of adding a fixed amount, so the result inside a puddle
    // is the same on any ground. Halfway, 0.6 becomes 1.3. The darkening above starts further out,
    // at 1.5, and gives a damp rim.
    surface.wet += (2 - surface.wet) * ease(1.12, 1.02, shore);
  },
};

/**
 * The wall with the passage is 0.5 wider than the courtyard on both sides, so no gap is left at
 * the corners. The opening has radius 1.5 above a height of 2.6 and its crown is at 4.1; the
 * surround repeats these numbers and must follow them.
 */
function buildPassage(site: Site): void {
  site.slab(OLD_PLASTER, gateway(2 * SIDE + 1, GROUND_FLOOR, 1.5, 2.6), [STREET_SIDE, BACK]);
  site.slab(SURROUND, archivolt(1.5, 2.6, 0.3), [BACK, BACK + 0.07]);
  site.mirrored(() =>
    site.at({ x: 1.68, z: BACK + 0.1 }, () => site.turned(GRANITE, '0.19,0 0.16,0.55 0.1,0.68 0,0.72')),
  );
  site.at({ y: 0.15, z: -29 }, () =>
    buildTerrace(site, [-16, 14], { storeys: [3, 3], flood: 0.8, shops: true, first: 3 }),
  );
  site.box(GRANITE, [-20, 20], [0, 0.15], [-30, -26.4]);
  site.at({ x: -3.4, z: -26.8 }, () => buildStreetLamp(site, { foot: 0, head: 4.5 }));
}

function buildWalls(site: Site): void {
  site.at({ z: BACK }, () => {
    // This wall starts above the ground floor, because the slab of the passage already forms the
    // part below. The side walls start at 0.
    buildWall(site, [-SIDE, SIDE], GROUND_FLOOR, [-3, 0, 3]);
    site.at({ x: 3.35 }, () => buildDoor(site, '#5a3426'));
    site.at({ x: -4.3 }, () => buildDrainpipe(site));
  });
  site.at({ x: -SIDE, turn: 90 }, () => {
    // Turned by 90, the wall's x is −z, so the range runs from −9 to −BACK; the right wall, turned
    // by −90, uses BACK to 9. Doors, pipes and windows follow the same rule: the door at 7.6 is at
    // z −7.6.
    buildWall(site, [-9, -BACK], 0, [-7, -4, -1, 2, 5, 8], [-1]);
    site.at({ x: 7.6 }, () => buildDoor(site, '#2f4d40'));
    site.at({ x: 0.5 }, () => buildDrainpipe(site));
  });
  site.at({ x: SIDE, turn: -90 }, () => {
    buildWall(site, [BACK, 9], 0, [-8.2, -5.6, -2.6, 0.4, 3.4, 6.4], [-8.2, -5.6]);
    site.at({ x: -4.3 }, () => buildDrainpipe(site));
  });
  // Behind the viewer the house is lower, so that the sun reaches the courtyard.
  site.box(OLD_PLASTER, [-SIDE, SIDE], [0, TOP / 2], [9, 10]);
}

function buildBelongings(site: Site): void {
  site.at({ x: -4.15, z: -4.2, turn: 90 }, () => buildBench(site));
  site.at({ x: 2.5, z: -3.2, turn: -35, scale: 1.45 }, () => buildCat(site));
  site.at({ x: -3, z: BACK + 0.35, tip: -8 }, () => buildBicycle(site));
  site.at({ x: 3.9, z: -6.9 }, () => buildPlanter(site));
  // Height at the walls, z in the middle, and skew of three wires across the courtyard. The first
  // hangs from 22.4 at the walls to 21.7 in the middle, and runs from z −9 on the left to −5 on
  // the right.
  for (const [y, z, skew] of [
    [22.4, -7, 2],
    [21.8, -2.5, -3],
    [15.2, -8.8, 0.6],
  ])
    site.rod(
      IRON,
      spaceEvenly(-1, 1, 13).map((t): Point3D => [t * SIDE, y - 0.7 * (1 - t * t), z + t * skew]),
      0.014,
    );
  for (const x of [-2.4, 2]) site.at({ x, z: BACK - 0.7 }, () => buildChimney(site));
}

export const yard: View = {
  build(site) {
    // The floor reaches back to −40, so it also serves as the ground of the passage and of the
    // street behind it.
    site.floor(GROUND, [-40, 40], 0, [-40, 12]);
    buildPassage(site);
    buildWalls(site);
    buildBelongings(site);
    // The lamps are taken by their position in the shared list, so its order matters: a swap would
    // fix a bracket to the wrong wall.
    const [overDoor, behindViewer, inPassage] = LAMP_HEADS.yard;
    buildWallLamp(site, overDoor, [overDoor[0], overDoor[1] + 0.3, BACK]);
    buildWallLamp(site, behindViewer, [-SIDE, behindViewer[1] + 0.3, behindViewer[2]]);
    // This lamp isn't in the shared list. It hangs at z −7.6, beside the door in the left wall.
    buildWallLamp(site, [0.45 - SIDE, 2.5, -7.6], [-SIDE, 2.8, -7.6]);
    buildLantern(site, inPassage, 0.55);
    // The rod holds the lantern and ends at 4.1, the crown of the passage's arch.
    site.rod(
      IRON,
      [
        [0, 3.9, inPassage[2]],
        [0, 4.1, inPassage[2]],
      ],
      0.015,
    );
    site.lamp(inPassage, createLampLight(0.7), 2.8);
  },
  sun: [-0.33, 0.9, 0.28],
  ripples: { ...WET_STREET, streak: 0.04 },
  brightness: { day: 2, dull: 2.6, night: 1.4 },
  bounces: 3,
  rays: 6,
  smoothing: [1, 2, 4, 8, 3],
};

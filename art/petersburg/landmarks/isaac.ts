// St Isaac's cathedral: a gilded dome on a ring of granite columns, 101 m to the cross.
import {
  buildColumn,
  buildCornice,
  buildCross,
  buildDome,
  getDomeProfile,
  buildFloodlights,
  buildPortico,
} from '../kit/ornament';
import { buildFigure } from '../kit/statues';
import { BRONZE, GOLD, createPlaster, RED_GRANITE, createLampLight } from '../kit/surfaces';
import { buildBlindArch } from '../kit/windows';
import type { Site } from '../tracer/site';

const MARBLE = createPlaster('#b9b2a8');

/**
 * Built around its own axis, so `buildIsaac` can set it on each corner. It starts at 38, the top
 * of the upper block, and that height must change with the block's.
 */
function buildBelfry(site: Site): void {
  site.block(MARBLE, 9, [38, 51]);
  site.around(4, () => {
    buildBlindArch(site, MARBLE, 3.6, [41, 49], 4.5);
    // The columns stand at z = 5, free of the wall at 4.5 and under the edge of the cornice, which
    // is 10 m wide.
    site.mirrored(() => site.at({ x: 3.7, z: 5 }, () => buildColumn(site, RED_GRANITE, 0.6, [40, 50])));
  });
  buildCornice(site, MARBLE, 10, 10, 52, 1.6);
  buildDome(site, GOLD, 4.4, 52, 5);
  buildCross(site, 57, 4);
  buildFloodlights(site, 12, 44, createLampLight(0.9), 11);
}

export function buildIsaac(site: Site): void {
  site.block(MARBLE, 84, [0, 29], 50);
  buildCornice(site, MARBLE, 84, 50, 30, 2);
  site.block(MARBLE, 62, [29, 38], 48);
  buildCornice(site, MARBLE, 62, 48, 39, 1.6);
  // z = 25 is the front face of the main block, half of its depth of 50.
  site.at({ z: 25 }, () => {
    const light = createLampLight(1.5);
    buildPortico(site, {
      columns: 8,
      width: 42,
      heights: [6, 26],
      depth: 10,
      field: BRONZE,
      trim: MARBLE,
      shaft: RED_GRANITE,
      light,
    });
    site.mirrored(() => site.at({ x: 32 }, () => buildBlindArch(site, MARBLE, 5, [11, 23], 0, 1)));
    for (const x of [-36, -14, 14, 36]) site.lamp([x, 18, 22], createLampLight(1.2), 20);
  });
  // Two values of z, each mirrored in x, give four belfries. At (25, 18) the 9 m square stays
  // inside the upper block's half sizes of 31 and 24.
  for (const z of [-18, 18]) site.mirrored(() => site.at({ x: 25, z }, () => buildBelfry(site)));
  // The profile steps in from 17 to 12.4 at height 45 and out again to 16.8 at 59. This leaves the
  // gallery in which the columns stand, at radius 15.7.
  site.turned(MARBLE, '17,38 17,45 12.4,45 12.4,59 16.8,59 16.8,61 17.6,62 13,62 13,68 13.8,68.5 13.8,69.3 0,69.3', {
    sides: 32,
  });
  site.around(24, (i) => {
    site.at({ z: 15.7 }, () => buildColumn(site, RED_GRANITE, 0.9, [45, 59], BRONZE));
    site.at({ y: 62, z: 16.4, scale: 4 }, () => buildFigure(site, BRONZE));
    // Windows take the odd places and lamps the even ones, twelve of each. A place is 15 degrees
    // wide, so the turn of 7.5 puts the lamp between two columns.
    if (i % 2) buildBlindArch(site, MARBLE, 2.4, [48, 56], 12.4);
    else site.at({ turn: 7.5 }, () => site.lamp([0, 47, 14.4], createLampLight(2.6), 8));
  });
  // The surface and the ribs share this profile, so the ribs follow the dome if its shape changes.
  const cap = getDomeProfile(13.2, 69.3, 15.5);
  site.turned(GOLD, cap, { sides: 32, smooth: true });
  // Each [radius, y] becomes a point in the plane x = 0, which `around` then turns. The rod's axis
  // lies on the surface, so about half of its thickness stands out.
  site.around(24, () =>
    site.rod(
      GOLD,
      cap.map(([radius, y]) => [0, y, radius]),
      0.28,
    ),
  );
  site.turned(GOLD, '3.6,84 3.6,85.5 2,85.5 2,91 3.3,91.3 3.3,92');
  site.around(8, () => site.at({ z: 2.8 }, () => buildColumn(site, GOLD, 0.3, [85.5, 91])));
  buildDome(site, GOLD, 2.8, 92, 3);
  buildCross(site, 95, 6.5);
  buildFloodlights(site, 28, 66, createLampLight(2), 20);
  buildFloodlights(site, 46, 36, createLampLight(1), 18);
  buildFloodlights(site, 17, 88, createLampLight(1), 14);
}

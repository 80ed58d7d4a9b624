// The Peter and Paul fortress: low bastions, and the cathedral with its gilded spire.
import { buildHouse } from '../kit/house';
import { buildColumn, buildCornice, buildCross, buildDome, buildFloodlights, spaceEvenly } from '../kit/ornament';
import { buildAngel } from '../kit/statues';
import { GOLD, GREY_ROOF, IRON, createMasonry, createPlaster, createLampLight, WHITE } from '../kit/surfaces';
import { bow, buildBlindArch } from '../kit/windows';
import type { Pair, Site } from '../tracer/site';

const WALL = createPlaster('#ecc27a');
const RAMPART = createMasonry('#a48f80', 3, 1.1);

/**
 * The same width serves both directions and all four faces, so a tier is square. The arch runs
 * from foot + 2.2 to top - 3, so a tier must be more than 5.2 m high; [21, 32] gives an opening
 * from 23.2 to 29.
 */
function buildTier(site: Site, width: number, [foot, top]: Pair): void {
  site.block(WALL, width, [foot, top]);
  buildCornice(site, WHITE, width, width, top, 1.3);
  site.around(4, () => {
    buildBlindArch(site, WHITE, width * 0.24, [foot + 2.2, top - 3], width / 2, 0.5);
    // The strips are placed by shares of the width, so they keep clear of the arch and the corners
    // at any size: at width 16 they are centred 4.64 and 7.04 m from the middle and are 1.12 m
    // wide.
    for (const x of [-0.44, -0.29, 0.29, 0.44])
      site.at({ x: x * width, z: width / 2 }, () => site.block(WHITE, width * 0.07, [foot, top - 1], 0.7));
  });
  buildFloodlights(site, width * 0.7 + 6, foot + 1, createLampLight(1.05), 10);
}

/**
 * The sweep is a quarter ellipse centred on (`to`, `top`), which makes the edge hollow. It starts
 * at (`from`, `top`) and ends 1.5 m above the foot: from 8 to 15 over [13, 21] it runs from (8,
 * 21) to (15, 14.5).
 */
function buildVolutes(site: Site, from: number, to: number, [foot, top]: Pair): void {
  const sweep = spaceEvenly(0, Math.PI / 2, 7).map((a): Pair => [
    to - (to - from) * Math.cos(a),
    top - (top - foot - 1.5) * Math.sin(a),
  ]);
  // The outline begins 0.1 m inside the wall so that no gap shows. `from` also sets the depth,
  // which works because the tiers are square: it has to be about half the width of the tier
  // behind.
  site.mirrored(() => site.slab(WHITE, [[from - 0.1, foot], ...sweep, [to, foot]], [from - 1.6, from - 0.2]));
}

/** Its tip is 126 m above the water, on which it is placed. */
export function buildBellTower(site: Site): void {
  // Each tier starts at the height where the one below ends, so a changed height must be changed
  // in both, and in the volutes and the gilded parts above.
  buildTier(site, 16, [2, 21]);
  buildTier(site, 13.5, [21, 32]);
  buildTier(site, 10.5, [32, 43]);
  buildVolutes(site, 8, 15, [13, 21]);
  buildVolutes(site, 6.7, 10.5, [21, 30]);
  // This block carries the lower volutes: its half width of 15 and its top at 13 are their outer
  // end and their foot.
  site.block(WALL, 30, [2, 13], 14);
  site.turned(GOLD, '5.6,43 5.6,45 5,47.5 3.8,49.5 3,50.3', { sides: 8 });
  site.around(4, () => site.ball(WHITE, [0, 46, 5.3], [1.4, 1.4, 0.5]));
  site.turned(WALL, '2.6,50 2.6,56.5 3.4,56.8 3.4,57.4', { sides: 8 });
  site.around(8, () => buildBlindArch(site, WHITE, 1, [51.3, 55.5], 2.6));
  site.turned(GOLD, '3.2,57.4 2.9,59 1.9,60.4 1.5,61 1.5,64 2,64.4 1.3,66 0.75,92 0.18,119', { sides: 8 });
  // The foot is sunk 0.5 m into the spire, which ends at 119; 118.5 + 7.5 gives the 126 m.
  buildCross(site, 118.5, 7.5);
  site.at({ x: 1, y: 120.6, scale: 3.6 }, () => buildAngel(site, GOLD));
  for (const y of [46, 58, 72, 88, 104, 118]) buildFloodlights(site, 11, y, createLampLight(0.8), 11);
}

/** The nave, which runs to the right of the tower, with its small dome. */
export function buildNave(site: Site): void {
  // The house is centred on x = 33, so its 50 m begin at x = 8, the side of the lowest tier of the
  // tower. Its foot at y = 2 is also that of the tier.
  site.at({ x: 33, y: 2, z: 8 }, () => {
    // `as const` keeps the hoods as literal types; without it they would widen to `string`.
    const storeys = [
      { height: 6, hood: 'frame' },
      { height: 11, hood: 'arch' },
    ] as const;
    buildHouse(site, {
      length: 50,
      depth: 18,
      storeys,
      wall: WALL,
      bay: 6.2,
      order: 'pilasters',
      parapet: 'balustrade',
      flood: 1.4,
      lit: 0.2,
    });
  });
  site.at({ x: 47 }, () => {
    site.turned(WALL, '4.4,20 4.4,31 5.1,31.4 5.1,32', { sides: 8 });
    site.around(8, () => buildBlindArch(site, WHITE, 1.6, [24.5, 29.8], 4.4));
    buildDome(site, GREY_ROOF, 4.7, 32, 4.6);
    // The lantern starts at 36, below the dome's top at 32 + 4.6, so the two overlap without a
    // gap.
    site.turned(WHITE, '1.2,36 1.2,39 1.6,39.3');
    site.turned(GOLD, '1,39.3 1.7,40.4 1.3,41.5 0.3,42.6 0.1,44', { smooth: true });
    buildCross(site, 43.5, 3);
    buildFloodlights(site, 10, 24, createLampLight(1.3), 9);
  });
}

/** A curtain wall along x whose top is 9 m above the water. */
export function buildRampart(site: Site, [from, to]: Pair): void {
  site.box(RAMPART, [from, to], [0, 8.4], [-12, 0]);
  site.box(WHITE, [from, to], [8.4, 8.9], [-12, 0.3]);
  // There is about one lamp for every 13 m: a wall of 130 m gets 10. The wall must be longer than
  // 8 m, or the two ends of the row change places.
  for (const x of spaceEvenly(from + 4, to - 4, Math.round((to - from) / 13)))
    site.lamp([x, 3.4, 3], createLampLight(1.3), 5);
}

/** The Neva gate, in the curtain wall. */
export function buildGate(site: Site): void {
  site.block(WHITE, 14, [0, 11], 3);
  // The leaf reaches z = 1.6, just in front of the block's face at 1.5, so that it shows.
  site.slab(IRON, [[-2, 0], [2, 0], ...bow(2, 2, 6)], [0, 1.6]);
  for (const x of [-5.6, -3.8, 3.8, 5.6]) site.at({ x, z: 2.2 }, () => buildColumn(site, WHITE, 0.6, [3, 10]));
  site.mirrored(() => site.lamp([4, 4, 7], createLampLight(1.1), 6));
  site.slab(WHITE, '-7.6,10 7.6,10 7.6,11 0,13.6 -7.6,11', [-1.5, 3]);
}

/** The bastion of the noon gun, with its flag tower. */
export function buildBastion(site: Site): void {
  // Only x is stretched, so the five-sided body reaches 25.5 m sideways at its foot but keeps its
  // height and depth.
  site.at({ scale: [1.5, 1, 1] }, () => site.turned(RAMPART, '17,0 16,8.4 16.5,8.5 16.5,9 0,9', { sides: 5 }));
  site.rod(IRON, '-1.5,9.6,4 0,10,8', 0.45, 0.3);
  site.at({ x: 12 }, () => {
    site.turned(WALL, '3.4,9 3.4,15 4,15.3 4,15.8', { sides: 8 });
    site.around(8, () => buildBlindArch(site, WHITE, 1.2, [11, 14], 3.4, 0.5));
    buildDome(site, GREY_ROOF, 3.6, 15.8, 3);
    // The pole starts at 18, inside the dome, which ends at 18.8.
    site.rod(WHITE, '0,18,0 0,30,0', 0.22, 0.1);
    buildFloodlights(site, 8, 10, createLampLight(1.2), 7);
  });
  // The outer lamps stand further back, as the walls slant away: z is 21.2 at x = 8 and 16.3 at x
  // = 22.
  for (const x of [-22, -8, 8, 22]) site.lamp([x, 3, 24 - Math.abs(x) * 0.35], createLampLight(1.1), 7);
}

// The Spit of Vasilyevsky Island: the Rostral columns, the Exchange and the Kunstkamera.
import { buildHipRoof, buildHouse, type Storey } from '../kit/house';
import {
  buildBalustrade,
  buildColumn,
  buildCornice,
  buildDome,
  buildFloodlights,
  buildPediment,
  spaceEvenly,
} from '../kit/ornament';
import { buildFigure } from '../kit/statues';
import {
  BRONZE,
  GOLD,
  GRANITE,
  GREEN_ROOF,
  GREY_ROOF,
  createPlaster,
  createGroovedPlaster,
  createLampLight,
  WHITE,
} from '../kit/surfaces';
import { archivolt, buildBlindArch, bow, glass } from '../kit/windows';
import type { Site } from '../tracer/site';

/**
 * Builds three landmarks, each around its own origin, by nesting `site.at`, `site.mirrored` and
 * `site.around`, so a part is described once and then placed or repeated. Heights are absolute
 * within a landmark and typed by hand: a part starts at or slightly below the top of the one
 * beneath it. Raising one part therefore means shifting everything above it.
 */
const RED = createPlaster('#b26448');
const COPPER = createPlaster('#6c7a6c');
const STONE = createPlaster('#cfc6b6');

/**
 * The prow points to +x and starts 1.6 from the axis. The shaft is thicker than that at every
 * height used, so the prow's root is hidden inside it.
 */
function buildProw(site: Site, y: number): void {
  site.at({ y, x: 1.6 }, () => {
    site.slab(COPPER, '0,-0.8 1.1,-0.6 1.7,-0.1 2.5,0.75 1.5,0.45 0,0.4', [-0.45, 0.45]);
    site.box(COPPER, [0, 1.5], [0.3, 0.5], [-0.7, 0.7]);
  });
}

/** The bowl of its torch is 33.6 m above the water. */
export function buildRostralColumn(site: Site): void {
  site.block(GRANITE, 12, [0, 4.4]);
  site.block(GRANITE, 9.5, [4.4, 5.4]);
  site.block(createGroovedPlaster(STONE), 6, [5.4, 9]);
  buildCornice(site, STONE, 6, 6, 9.4, 0.7);
  site.mirrored(() => site.at({ x: 4.3, y: 4.6, z: 2, scale: [6.5, 4.4, 6.5] }, () => buildFigure(site, WHITE)));
  site.turned(STONE, '2.7,9.4 2.8,9.9 2.3,10.4', { sides: 20 });
  // The shaft begins at 10, below the top of its base at 10.4, and ends at 28.2, above the start
  // of the capital at 28. The overlaps leave no gap.
  site.turned(RED, '2.2,10 2.15,16 1.75,28.2', { sides: 20 });
  site.turned(STONE, '1.9,28 1.9,28.4 2.5,29.2', { sides: 20 });
  site.block(STONE, 5.2, [29.2, 29.9]);
  site.turned(RED, '1.3,29.9 1.3,31.2 0,31.6');
  site.around(3, () => site.rod(BRONZE, '0,31,1.1 0,32,0.5 0,33,1', 0.17));
  site.turned(BRONZE, '0.3,32.5 1.1,32.9 1.5,33.6 0,33.4');
  // Each height gets two opposite prows, turned by −10 and 10 degrees in alternation. The next
  // line puts single prows at heights between these, which makes ten in all.
  [13, 17.2, 21.4, 25.4].forEach((y, i) => site.around(2, () => buildProw(site, y), i % 2 ? 10 : -10));
  for (const y of [15, 23.4]) site.at({ turn: -90, scale: [1, 1, 0.8] }, () => buildProw(site, y));
  buildFloodlights(site, 8, 9, createLampLight(1), 7);
  buildFloodlights(site, 8, 19, createLampLight(1.1), 8);
  buildFloodlights(site, 4, 33, createLampLight(1.6), 4);
}

/** A white temple with a half-round window above its columns, which are at z = 0. */
export function buildExchange(site: Site): void {
  const wall = createPlaster('#c2b897');
  // The steps are nested boxes that all stand on the ground. Each is 0.52 higher than the last and
  // ends 1.4 further back: the second has its top at 3.12 and its front at z = 7.6. The last top,
  // 5.2, is where the columns start.
  for (const step of spaceEvenly(0, 1, 6))
    site.box(GRANITE, [-27 + step, 27 - step], [0, 2.6 + step * 2.6], [-60, 9 - step * 7]);
  site.box(wall, [-19, 19], [5, 22], [-56, -5]);
  for (const x of spaceEvenly(-23, 23, 10)) site.at({ x }, () => buildColumn(site, WHITE, 0.95, [5.2, 16]));
  // The side rows start at z = −5 because the front row already has the corner columns.
  for (const z of spaceEvenly(-5, -55, 11))
    site.mirrored(() => site.at({ x: 23, z }, () => buildColumn(site, WHITE, 0.95, [5.2, 16])));
  // The panes stand 0.1 in front of the wall's face at −5, so the two surfaces don't coincide.
  for (const x of spaceEvenly(-15.3, 15.3, 7)) site.sheet(glass(site.dice, 0.8), [x - 1, x + 1], [6, 12], -4.9);
  site.at({ z: -28 }, () => {
    // Centred on z = −28, the beam reaches from −57.2 to 1.2 and so covers the columns at z = 0.
    // The small blocks added below end at 1.25, so they stand out by 0.05.
    site.block(WHITE, 48.4, [16, 18], 58.4);
    buildCornice(site, WHITE, 48.4, 58.4, 18.6);
    buildCornice(site, WHITE, 38, 46, 22.4, 0.7);
    buildHipRoof(site, GREEN_ROOF, 38, 46, 22.4, 3);
  });
  for (const x of spaceEvenly(-23, 23, 19)) site.box(wall, [x - 0.6, x + 0.6], [16.7, 17.5], [0, 1.25]);
  buildPediment(site, wall, WHITE, 38, 22, [-12, -5]);
  // The overrides must follow the spread: they drop the pattern of the glass and replace its glow
  // with an even one for the whole window.
  site.slab(
    { ...glass(site.dice, 1), pattern: undefined, glow: createLampLight(0.9) },
    bow(6.2, 5.6, 18.6, 14),
    [-5, -4.3],
  );
  site.slab(WHITE, archivolt(5.8, 18.6, 0.8), [-5, -4.1]);
  for (const a of spaceEvenly(0.35, Math.PI - 0.35, 8))
    site.rod(
      WHITE,
      [
        [0, 18.6, -4.2],
        [6 * Math.cos(a), 18.6 + 6 * Math.sin(a), -4.2],
      ],
      0.14,
    );
  for (const x of [-2.2, 0, 2.2])
    site.at({ x, y: 18.6, z: 0.4, scale: x ? [4, 2.8, 4] : 4.4 }, () => buildFigure(site, WHITE));
  // These lamps hang between the columns and the wall, so they light the wall from behind the row.
  for (const x of spaceEvenly(-20.4, 20.4, 9)) site.lamp([x, 6.4, -2.6], createLampLight(2.2), 6);
  for (const x of spaceEvenly(-21, 21, 5)) site.lamp([x, 7, 10], createLampLight(0.45), 10);
  for (const x of [-13, -5, 5, 13]) site.lamp([x, 19.4, 0], createLampLight(1.1), 5.5);
}

const MUSEUM: readonly Storey[] = [
  { height: 4, hood: 'frame' },
  { height: 4.6, hood: 'arch' },
  { height: 3.6, hood: 'frame' },
];

export function buildKunstkamera(site: Site): void {
  const wall = createPlaster('#72b2b4');
  const plan = { depth: 14, storeys: MUSEUM, wall, order: 'pilasters', flood: 1.1, lit: 0.35 } as const;
  // The wings span 7 to 29 on either side and the middle part −7 to 7, so they meet exactly. A
  // change to one length needs a change to the other or to the offset 18.
  site.mirrored(() => site.at({ x: 18 }, () => buildHouse(site, { ...plan, length: 22 })));
  site.at({ z: 2 }, () =>
    buildHouse(site, { ...plan, length: 14, storeys: [...MUSEUM, MUSEUM[2]], parapet: 'balustrade', ends: true }),
  );
  site.at({ z: -5 }, () => {
    for (const [radius, foot, top] of [
      [4.8, 17, 24],
      [3.1, 24, 29.5],
    ]) {
      site.turned(wall, `${radius},${foot} ${radius},${top}`, { sides: 8 });
      site.turned(WHITE, `${radius},${top - 0.8} ${radius + 0.7},${top} 0,${top + 0.3}`, { sides: 8 });
      site.around(8, () => buildBlindArch(site, WHITE, radius * 0.36, [foot + 1.8, top - 1.4], radius, 0.4));
      // Neighbours are 45 degrees apart, so a start at 22.5 puts the columns between the arches.
      // The factor 1.08 is about 1 / cos 22.5°, the distance of an octagon's corners relative to
      // that of its sides.
      site.around(
        8,
        () => site.at({ z: radius * 1.08 }, () => buildColumn(site, WHITE, 0.28, [foot, top - 0.6])),
        22.5,
      );
      buildFloodlights(site, radius + 5, foot + 1, createLampLight(1.2), 6.5);
    }
    site.around(8, () => site.at({ y: 24.1, z: 5 }, () => buildBalustrade(site, WHITE, 4.1, 0.9)));
    buildDome(site, GREY_ROOF, 3, 29.7, 2.4);
    site.turned(WHITE, '0.9,31.6 0.9,33.6 0.2,34.4');
    site.ball(GOLD, [0, 35.3, 0], 1.1);
  });
}

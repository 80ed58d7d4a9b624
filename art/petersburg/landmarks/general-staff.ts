// The General Staff: a triumphal arch with its chariot, between two long curved wings.
import { buildHouse, type Storey } from '../kit/house';
import { buildColumn, buildCornice, spaceEvenly } from '../kit/ornament';
import { buildAngel, buildFigure, buildHorse } from '../kit/statues';
import {
  BRONZE,
  GREY_ROOF,
  PASTELS,
  createPlaster,
  createGroovedPlaster,
  createLampLight,
  WHITE,
} from '../kit/surfaces';
import { buildTerrace } from '../kit/terrace';
import { archivolt, gateway, glass, buildSurround } from '../kit/windows';
import type { Site } from '../tracer/site';

const WALL = createPlaster(PASTELS.yellow);
/**
 * The storeys add up to 17.6 m. Both wings share this list, so their floors line up.
 */
const STOREYS: readonly Storey[] = [
  { height: 4, hood: 'none' },
  { height: 4, hood: 'frame' },
  { height: 5.8, hood: 'gable' },
  { height: 3.8, hood: 'frame' },
];
/**
 * This sets the arch's width and also where the wings begin, so they move with it.
 */
const ARCH_WIDTH = 38;

function buildChariot(site: Site): void {
  // The six horses fan out from the middle: the inner pair, at x = ±1.1, turns by 8.8 degrees, the
  // outer pair, at ±5.5, by 44 degrees and stands a little further back.
  for (const x of spaceEvenly(-5.5, 5.5, 6))
    site.at({ x, z: 1 - Math.abs(x) * 0.15, turn: x * 8, scale: 4.2 }, () => buildHorse(site, BRONZE));
  site.mirrored(() => site.at({ x: 8.6, z: 1.5, scale: 3.8 }, () => buildFigure(site, BRONZE)));
  site.at({ z: -2 }, () => site.turned(BRONZE, '1.2,0 1.9,3.6 0,3.6'));
  site.at({ y: 3.6, z: -2, scale: 5 }, () => buildAngel(site, BRONZE));
  site.rod(BRONZE, '-1.1,4,-1.4 -1.2,10,-1.4', 0.09);
  for (const x of [-7, 0, 7]) site.lamp([x, 5, 4.5], createLampLight(3), 3.6);
  site.lamp([0, 8, 1.5], createLampLight(3), 3);
}

/**
 * This is the right-hand pylon only; `buildTriumphalArch` mirrors it. Its outer edge at 19 is half
 * of `ARCH_WIDTH`, written as a number, so it must be changed by hand with that constant.
 */
function buildPylon(site: Site): void {
  site.box(createGroovedPlaster(WALL), [9.6, 19], [0, 8], [0, 2]);
  site.box(WHITE, [8.4, 19.2], [7.6, 8.3], [-14, 2.2]);
  // The columns fill the space between the band, whose top is at 8.3, and the long beam that the
  // arch lays at 20.
  for (const x of [10.8, 17.8]) site.at({ x, z: 1.1 }, () => buildColumn(site, WHITE, 0.72, [8.3, 20]));
  site.at({ x: 14.3 }, () => {
    site.at({ y: 8.3, z: 1.2, scale: 4 }, () => buildFigure(site, BRONZE));
    site.at({ z: 2.6, y: 1.4, scale: [8, 5.4, 4] }, () => buildFigure(site, BRONZE));
    site.sheet(glass(site.dice, 1), [-0.9, 0.9], [14.2, 17.4], 0.03);
    buildSurround(site, WHITE, 'shelf', 1.8, [14.2, 17.4]);
  });
  site.at({ x: 7.9, y: 16.4, z: 0.1, scale: [4, 3, 1.5] }, () => buildAngel(site, BRONZE));
  site.lamp([14, 9, 6], createLampLight(0.9), 8);
  site.lamp([11, 3, 8], createLampLight(0.5), 8);
}

function buildTriumphalArch(site: Site): void {
  site.slab(WALL, gateway(ARCH_WIDTH, 23, 8.4, 9.6), [-14, 0]);
  // Each ring projects 0.35 m in front of its z. The first stands out from the front at z = 0, and
  // the last, from -14.4, from the back at -14.
  for (const z of [0, -4.5, -9, -13.4]) site.slab(WHITE, archivolt(8.1, 9.6, 1.5), [z - 1, z + 0.35]);
  site.mirrored(() => buildPylon(site));
  site.box(WHITE, [-19.2, 19.2], [20, 22.2], [0, 2]);
  // The small blocks are 1.5 m apart and 0.8 m wide. They end 4 cm in front of the beam's face at
  // z = 2, so the surfaces do not coincide.
  for (const x of spaceEvenly(-18, 18, 25)) site.box(WALL, [x - 0.4, x + 0.4], [20.6, 21.6], [2, 2.04]);
  site.at({ z: -6 }, () => {
    buildCornice(site, WHITE, ARCH_WIDTH, 16.4, 23.4, 1.4);
    site.block(WALL, 34, [23, 26], 14);
    buildCornice(site, WHITE, 34, 14, 26.4, 0.6);
    site.block(WHITE, 26, [26, 27.4], 12);
    site.block(WHITE, 21, [27.4, 28.4], 10);
  });
  // The chariot is built from its own y = 0, so this height must equal the top of the last step,
  // 28.4.
  site.at({ y: 28.4, z: -4 }, () => buildChariot(site));
  for (const x of [-12, 0, 12]) site.lamp([x, 24, 6], createLampLight(0.5), 6);
  site.lamp([0, 17, 8], createLampLight(0.7), 8);
  for (const z of [-3, -11]) site.lamp([0, 9, z], createLampLight(1.7), 8);
  site.at({ z: -130 }, () => buildTerrace(site, [-40, 40], { storeys: [3, 3], flood: 0.6, first: 1 }));
}

/** The arch stands at the origin; the wings bend forward on a circle of the given radius. */
export function buildGeneralStaff(site: Site, radius: number, sections: readonly [left: number, right: number]): void {
  const length = 13.2;
  // Converts a length along the circle to an angle; with a radius of 200, a section of 13.2 m
  // takes 3.8 degrees. The radius must not be zero.
  const degrees = (metres: number) => (metres / radius) * (180 / Math.PI);
  buildTriumphalArch(site);
  sections.forEach((count, side) => {
    for (let i = 0; i < count; i++) {
      // The angle leads to the middle of a section. The first lies 19 + 6.6 - 0.3 = 25.3 m along
      // the curve, where the 0.3 m lets it overlap the arch. Side 0 is the left wing and turns the
      // positive way.
      const turn = (side ? -1 : 1) * degrees(ARCH_WIDTH / 2 + (i + 0.5) * length - 0.3);
      const order = i < 2 || i === 5 || i === 6 ? 'columns' : undefined;
      const plan = { length, depth: 13, storeys: STOREYS, wall: WALL, roof: GREY_ROOF, flood: 1, lit: 0.25 };
      // Moving to the centre of the circle, turning there and stepping back by the radius puts the
      // section on the curve, facing the centre.
      site.at({ z: radius, turn }, () =>
        site.at({ z: -radius }, () => buildHouse(site, { ...plan, order, parapet: 'balustrade' })),
      );
    }
  });
}

// A Petersburg house: storeys of windows in a plastered wall, a cornice, a tin roof. Its front lies in the plane z = 0.
import type { Material } from '../tracer/material';
import type { Pair, Site } from '../tracer/site';
import { buildBalustrade, buildColumn, buildCornice, spaceEvenly } from './ornament';
import { buildFigure, buildVase } from './statues';
import {
  BRONZE,
  GRANITE,
  GREY_ROOF,
  IRON,
  createPlainMaterial,
  createGroovedPlaster,
  createLampLight,
  WHITE,
} from './surfaces';
import { bow, glass, type Hood, buildSurround } from './windows';

/**
 * Builds a whole house from one `House` plan. `buildHouse` puts up the front, a solid core behind
 * it, the cornice and the roof, and can reuse the front for the end walls. A front stacks its
 * storeys upward from y = 0, each divided into equal bays, and then adds the frieze and what the
 * plan asks for: pilasters or columns, a parapet, floodlights. Front, core and roof take their
 * height from `heightOf`, so that they meet.
 */
export interface Storey {
  height: number;
  hood: Hood;
  shop?: boolean;
  /** There is a balcony at every so many windows. */
  balconies?: number;
}

export interface House {
  length: number;
  depth: number;
  storeys: readonly Storey[];
  wall: Material;
  trim?: Material;
  roof?: Material;
  bay?: number;
  /** What is between the windows above the ground floor. */
  order?: 'pilasters' | 'columns';
  capitals?: Material;
  parapet?: 'balustrade' | 'statues';
  /** The share of windows lit at night; `flood` is the strength of the floodlights. */
  lit?: number;
  flood?: number;
  /** Whether the end walls have windows, too. */
  ends?: boolean;
}

const REVEAL = 0.28;
/**
 * The band above the top storey. `heightOf` begins its sum with it, so storeys of 4 and 3.5 give
 * 8.7, and `buildFront` fills the rest above them.
 */
const FRIEZE = 1.2;
const AWNINGS = ['#7c2a2a', '#244a3c', '#28395a', '#d9ccb0'].map(createPlainMaterial);

export function heightOf({ storeys }: Pick<House, 'storeys'>): number {
  return storeys.reduce((sum, storey) => sum + storey.height, FRIEZE);
}

function buildBalcony(site: Site, trim: Material, width: number): void {
  site.box(trim, [-width / 2, width / 2], [0, 0.2], [0, 1]);
  site.mirrored(() => site.box(trim, [width * 0.33, width * 0.42], [-0.45, 0], [0, 0.55]));
  site.box(IRON, [-width / 2, width / 2], [1.12, 1.18], [0.92, 0.98]);
  for (const x of spaceEvenly(-width / 2, width / 2, 15))
    site.box(IRON, [x - 0.02, x + 0.02], [0.2, 1.15], [0.93, 0.97]);
  site.mirrored(() => {
    site.box(IRON, [width / 2 - 0.05, width / 2], [1.12, 1.18], [0, 0.98]);
    for (const z of spaceEvenly(0.1, 0.8, 5)) site.box(IRON, [width / 2 - 0.04, width / 2], [0.2, 1.15], [z, z + 0.04]);
  });
}

function buildAwning(site: Site, cloth: Material, width: number, top: number): void {
  // The profile is drawn in x and y; the turn points its x out from the wall and lays its length
  // along the wall.
  site.at({ y: top, turn: -90 }, () =>
    site.slab(cloth, '0,0.1 1.3,-0.6 1.3,-0.85 1.26,-0.62 0,0', [-width / 2, width / 2]),
  );
}

function buildStorey(site: Site, house: House, storey: Storey, bays: number[], ground: boolean): void {
  const { length, trim = WHITE, lit = 0.3 } = house;
  const { height, hood, shop = false, balconies } = storey;
  const wall = ground ? createGroovedPlaster(house.wall) : house.wall;
  const pitch = length / bays.length;
  // A low storey narrows its windows, too. A pitch of 3.33 and a height of 4 give a width of 1.43,
  // and without an arch the opening goes from 0.88 to 3.08.
  const width = shop ? pitch * 0.7 : Math.min(pitch * 0.43, height * 0.42);
  const opening: Pair = shop ? [0.6, height - 0.8] : [height * 0.22, height * (hood === 'arch' ? 0.86 : 0.77)];
  // Chosen once before the loop, so that the awnings of a storey match.
  const cloth = shop && hood !== 'arch' && site.dice.chance(0.7) ? site.dice.pick(AWNINGS) : undefined;
  bays.forEach((x, i) =>
    site.at({ x }, () => {
      site.sheet(glass(site.dice, shop ? 0.85 : lit, shop), [-width / 2, width / 2], opening, 0.05 - REVEAL);
      // Half a pier on either side, which meets the neighbour's half on the border of the bay.
      site.mirrored(() => site.box(wall, [width / 2, pitch / 2], [0, height], [-REVEAL, 0]));
      site.box(wall, [-width / 2, width / 2], [0, opening[0]], [-REVEAL, 0]);
      const head =
        hood === 'arch' ? bow(width / 2, width / 2, opening[1] - width / 2) : bow(width / 2, 0, opening[1], 1);
      // The outline goes on at the upper left, so the points of the bow must run from right to
      // left, or it would cross itself.
      site.slab(wall, [...head, [-width / 2, height], [width / 2, height]], [-REVEAL, 0]);
      buildSurround(site, trim, hood, width, opening);
      // Counts from the middle, which keeps the balconies symmetrical: with 2, five bays get them
      // at 0, 2 and 4. The 0.1 makes halves round down, so of four bays the middle two, both 0.5
      // away, count as 0 and have one each.
      if (balconies && Math.round(Math.abs(i - (bays.length - 1) / 2) - 0.1) % balconies === 0)
        buildBalcony(site, trim, pitch * 0.85);
      if (cloth) buildAwning(site, cloth, width + 0.3, opening[1]);
      if (shop && i % 2 === 0) site.lamp([0, 2, 1.4], createLampLight(0.4), 2.6);
      if (ground || !house.order)
        site.box(trim, [-pitch / 2, pitch / 2], [height - 0.2, height], [0, ground ? 0.25 : 0.1]);
    }),
  );
}

function buildOrder(site: Site, house: House, posts: number[]): void {
  const { trim = WHITE, capitals = trim, storeys } = house;
  // From the top of the ground storey to the underside of the frieze; the plan needs at least one
  // storey.
  const heights: Pair = [storeys[0].height, heightOf(house) - FRIEZE];
  for (const x of posts)
    site.at({ x, z: house.order === 'columns' ? 0.35 : 0 }, () => {
      if (house.order === 'columns') {
        site.block(trim, 1.1, [0, heights[0]]);
        return buildColumn(site, trim, 0.42, heights, capitals);
      }
      site.block(trim, 0.6, heights, 0.3);
      site.block(capitals, 0.85, [heights[1] - 0.6, heights[1]], 0.5);
    });
}

function buildFront(site: Site, house: House): void {
  const { length, storeys, trim = WHITE, bay = 3.2, flood = 0, parapet } = house;
  // `bay` is a wish that rounding fits to the length: 20 at 3.2 gives six bays of 3.33, and
  // `edge`, the centre of the last one, is 8.33.
  const count = Math.max(1, Math.round(length / bay));
  const edge = (length - length / count) / 2;
  const posts = spaceEvenly(-length / 2 + 0.3, length / 2 - 0.3, count + 1);
  const top = heightOf(house);
  let y = 0;
  for (const storey of storeys) {
    site.at({ y }, () => buildStorey(site, house, storey, spaceEvenly(-edge, edge, count), y === 0));
    y += storey.height;
  }
  site.box(GRANITE, [-length / 2, length / 2], [-3, 0.55], [0, 0.1]);
  site.box(
    house.order ? trim : house.wall,
    [-length / 2, length / 2],
    [y, top],
    [-REVEAL, house.order === 'columns' ? 0.6 : 0.05],
  );
  for (const x of spaceEvenly(-edge - 1, edge + 1, count * 4))
    site.box(trim, [x - 0.13, x + 0.13], [top - 0.6, top - 0.2], [0, 0.58]);
  if (house.order) buildOrder(site, house, posts);
  if (parapet) site.at({ y: top }, () => buildBalustrade(site, trim, length));
  posts.forEach((x, i) => {
    if (parapet) site.at({ x }, () => site.block(trim, 0.65, [top, top + 1.3]));
    // Figures take the even posts and vases the odd ones, on top of blocks 1.3 high.
    if (parapet === 'statues')
      site.at({ x, y: top + 1.3, scale: i % 2 ? 1.5 : 2.5 }, () => (i % 2 ? buildVase : buildFigure)(site, BRONZE));
  });
  if (flood > 0)
    for (const x of spaceEvenly(-edge + bay / 2, edge - bay / 2, Math.ceil(count / 2))) {
      site.lamp([x, storeys[0].height + 0.4, 2.3], createLampLight(flood * 0.7), top * 0.33);
      site.lamp([x, top - 2.6, 2.4], createLampLight(flood * 0.25), 3.4);
    }
}

export function buildHipRoof(
  site: Site,
  cover: Material,
  length: number,
  depth: number,
  eaves: number,
  rise: number,
): void {
  // Half the length of the ridge: 4 for a house of 20 by 12. If the depth is greater, the ridge
  // runs along z instead, and on a square plan both values are 0, which gives a pyramid.
  const ridge = Math.max(0, length - depth) / 2;
  const back = Math.max(0, depth - length) / 2;
  const [x, z, y] = [length / 2, depth / 2, eaves + rise];
  site.around(2, () => {
    site.pane(cover, [
      [-x, eaves, z],
      [x, eaves, z],
      [ridge, y, back],
      [-ridge, y, back],
    ]);
    site.pane(cover, [
      [x, eaves, z],
      [x, eaves, -z],
      [ridge, y, -back],
      [ridge, y, back],
    ]);
  });
}

function buildRoof(site: Site, house: House): void {
  const { length, depth, wall, roof = GREY_ROOF, parapet } = house;
  const top = heightOf(house);
  const rise = Math.min(length, depth) * (parapet ? 0.14 : 0.2);
  // Behind a parapet the roof is flatter, ends 0.5 inside the walls and has no chimneys; otherwise
  // it overhangs them by 0.7.
  buildHipRoof(site, roof, length + (parapet ? -1 : 1.4), depth + (parapet ? -1 : 1.4), top, rise);
  if (parapet) return;
  for (const x of spaceEvenly(-length * 0.36, length * 0.36, Math.ceil(length / 11)))
    site.at({ x: x + site.dice.between(-2, 2), z: site.dice.between(0, depth * 0.3) }, () => {
      // A chimney starts at the top of the walls, inside the roof, so the slope leaves no gap
      // beneath it. It ends between the height of the ridge and 0.9 above.
      const [width, height] = [site.dice.between(0.8, 2), top + rise + site.dice.between(0, 0.9)];
      site.block(wall, width, [top, height], 0.8);
      site.block(roof, width + 0.25, [height, height + 0.18], 1.05);
    });
}

export function buildHouse(site: Site, plan: House): void {
  const { length, depth, wall, trim = WHITE, ends = false } = plan;
  const top = heightOf(plan);
  buildFront(site, plan);
  site.at({ z: -depth / 2 }, () => {
    // The front face of the core falls at z = -REVEAL, right behind the pierced wall. With `ends`
    // the same room is left at the sides.
    site.block(wall, length - (ends ? 2 * REVEAL : 0.01), [-3, top], depth - 2 * REVEAL);
    buildCornice(site, trim, length, depth + (plan.order === 'columns' ? 1 : 0), top);
    // The end walls are fronts as long as the house is deep, so they repeat its storeys, order and
    // lights. They go through `buildFront` alone, which keeps the roof and the cornice single.
    if (ends)
      site.mirrored(() =>
        site.at({ x: length / 2, turn: 90 }, () => buildFront(site, { ...plan, length: depth - 0.01 })),
      );
    buildRoof(site, plan);
  });
}

// A row of ordinary houses along x, wall to wall, of which no two look alike.
import type { Pair, Site } from '../tracer/site';
import { heightOf, buildHouse, type House, type Storey } from './house';
import { buildDome, buildPediment } from './ornament';
import { GREY_ROOF, PASTELS, createPlaster, ROOFS, WHITE } from './surfaces';
import type { Hood } from './windows';

/**
 * Fills a stretch of street with houses of random length until its end is reached. For each house
 * the loop draws a plan from the site's dice, picks its storeys from a fixed stack and moves to
 * the middle of its plot. There it builds the house, a crown if the plan has no parapet, and a
 * drainpipe. Position and colour index advance together from house to house.
 */
export interface Terrace {
  /** The fewest and the most storeys. */
  storeys: Pair;
  flood: number;
  shops?: boolean;
  /** The number of the colour with which the row begins. */
  first?: number;
}

const { yellow, ochre, cream, rose, terracotta, mint, azure, grey, peach } = PASTELS;
/**
 * No two neighbours in this list are equal, nor are the last and the first, so adjoining houses
 * differ in colour even where the index wraps round.
 */
const WALLS = [yellow, rose, cream, mint, ochre, grey, peach, azure, yellow, terracotta, cream].map(createPlaster);
const GRAND: readonly Hood[] = ['gable', 'bow', 'arch', 'gable'];

function storeysOf({ dice }: Site, { storeys, shops = false }: Terrace): Storey[] {
  const all: Storey[] = [
    { height: shops ? 4.5 : 3.6, hood: dice.pick<Hood>(['arch', 'none']), shop: shops },
    { height: 4.2, hood: dice.pick(GRAND), balconies: shops ? dice.pick([3, 4, 9]) : undefined },
    { height: 3.5, hood: 'shelf' },
    { height: 3.2, hood: 'frame' },
    { height: 3, hood: dice.pick<Hood>(['arch', 'frame']) },
  ];
  // Storeys are kept from the ground up. The upper limit is raised by one before rounding down, so
  // 3 to 5 can give 3, 4 or 5. The stack holds five, which caps the result.
  return all.slice(0, Math.floor(dice.between(storeys[0], storeys[1] + 1)));
}

function buildCrown(site: Site, plan: House): void {
  const top = heightOf(plan);
  const lot = site.dice.between(0, 1);
  // About a third of the crowns are pediments, a further 15 percent are corner turrets, and the
  // rest leave the roof bare.
  if (lot < 0.35) buildPediment(site, plan.wall, WHITE, plan.length * 0.45, top, [-5, 0.2]);
  else if (lot < 0.5)
    site.at({ x: plan.length / 2 - 2.8, z: -2.8 }, () => {
      site.turned(plan.wall, `2.3,${top} 2.3,${top + 1.8} 2.7,${top + 2}`, { sides: 8 });
      buildDome(site, plan.roof ?? GREY_ROOF, 2.6, top + 2, 3);
      // The dome ends at top + 5, so the spire starts 0.2 lower to close the joint.
      site.turned(GREY_ROOF, `0.4,${top + 4.8} 0.1,${top + 6} 0,${top + 8}`);
    });
}

export function buildTerrace(site: Site, [from, to]: Pair, row: Terrace): void {
  const { dice } = site;
  for (let x = from, index = row.first ?? 0; x < to; index++) {
    const wanted = dice.between(20, 36);
    // If fewer than 14 units would remain, this house takes them too: with 45 left and 32 wanted,
    // it becomes 45 long. The tiny surplus makes sure that rounding cannot leave x just short of
    // the end and start another house.
    const length = to - x - wanted < 14 ? to - x + 1e-6 : wanted;
    const plan: House = {
      length,
      depth: 14,
      storeys: storeysOf(site, row),
      wall: WALLS[index % WALLS.length],
      roof: dice.pick(ROOFS),
      bay: dice.between(2.8, 3.4),
      order: dice.chance(0.45) ? 'pilasters' : undefined,
      parapet: dice.chance(0.2) ? 'balustrade' : undefined,
      lit: dice.between(0.35, 0.6),
      flood: row.flood * dice.pick([0.2, 0.45, 0.7, 1]),
    };
    site.at({ x: x + length / 2, z: dice.between(-0.25, 0) }, () => {
      buildHouse(site, plan);
      if (!plan.parapet) buildCrown(site, plan);
      site.rod(
        GREY_ROOF,
        [
          [length / 2 - 0.2, 0.3, 0.3],
          [length / 2 - 0.2, heightOf(plan) - 1, 0.3],
        ],
        0.09,
      );
    });
    x += length;
  }
}

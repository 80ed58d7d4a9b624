// The two towers of Nevsky Avenue that everybody knows: the glass dome with a globe, and the tower of the Duma.
import { heightOf, buildHouse, type House } from '../kit/house';
import { buildBalustrade, buildColumn, buildCornice, buildFloodlights, spaceEvenly } from '../kit/ornament';
import { buildAngel } from '../kit/statues';
import { BRONZE, GOLD, GREEN_ROOF, IRON, createMasonry, createPlaster, createLampLight, WHITE } from '../kit/surfaces';
import { buildBlindArch } from '../kit/windows';
import { type Material, rgb } from '../tracer/material';
import { type Outline, pairsOf, type Site } from '../tracer/site';

/**
 * Builds two separate landmarks that share no state. The first is an ordinary house whose plan
 * also tells how high its corner tower must start; the tower then uses heights measured from the
 * roof. The second is a stack of shrinking square stages taken from a table, topped by an open
 * iron mast, with heights measured from the ground.
 */
const CUPOLA_GLASS: Material = { colour: rgb('#5d8388'), shine: 0.4, glow: rgb('#ffc880', 0.7) };
/**
 * The pairs are radius and height. Glass, ribs and hoops are all derived from this outline, but
 * the globe above has its own fixed height and must be moved by hand if the top at 11 changes.
 */
const CUPOLA: Outline = '3.5,0 3.6,2 3.4,4.4 2.8,6.8 1.8,8.8 0.9,10 0.7,11';

/** The house with the glass dome, whose tower is on its right corner. */
export function buildGlobeHouse(site: Site, length: number): void {
  const stone = createMasonry('#b3a396', 1.6, 0.7);
  const plan: House = {
    length,
    depth: 22,
    wall: stone,
    trim: createPlaster('#c9bfae'),
    roof: GREEN_ROOF,
    storeys: [
      { height: 4.6, hood: 'none', shop: true },
      { height: 4.4, hood: 'arch', shop: true },
      { height: 3.8, hood: 'frame', balconies: 2 },
      { height: 3.8, hood: 'frame' },
      { height: 4.2, hood: 'arch', shop: true },
    ],
    bay: 3.7,
    order: 'pilasters',
    capitals: GOLD,
    flood: 1,
    lit: 0.7,
    ends: true,
  };
  buildHouse(site, plan);
  // The tower's axis is 3.4 in from the corner while its drum has a radius of 3.8, so it bulges
  // 0.4 beyond both walls.
  site.at({ x: length / 2 - 3.4, y: heightOf(plan), z: -3.4 }, () => {
    // The last pair closes the drum at height 3, which is the floor for the cupola.
    site.turned(stone, '3.8,0 3.8,2.6 4.3,3 0,3', { sides: 16 });
    site.around(4, () => site.at({ z: 4.4, scale: 3.4 }, () => buildAngel(site, BRONZE)), 45);
    buildFloodlights(site, 8, 4, createLampLight(1), 7);
    site.at({ y: 3 }, () => {
      site.turned(CUPOLA_GLASS, CUPOLA, { sides: 24, smooth: true });
      // A rib is the outline itself, with the radius laid along z, repeated at steps of 30
      // degrees.
      site.around(12, () =>
        site.rod(
          BRONZE,
          pairsOf(CUPOLA).map(([radius, y]) => [0, y, radius]),
          0.14,
        ),
      );
      // Each point of the outline gets a narrow hoop slightly wider than the glass, so it shows on
      // the outside.
      for (const [radius, y] of pairsOf(CUPOLA))
        site.turned(BRONZE, `${radius + 0.1},${y - 0.12} ${radius + 0.06},${y + 0.12}`);
      // The globe's lowest point is 10.95, just below the top of the cupola, so the two touch.
      site.ball(CUPOLA_GLASS, [0, 12.4, 0], 1.45);
      site.turned(GOLD, '1.5,12.2 1.5,12.6');
    });
  });
}

export function buildDumaTower(site: Site): void {
  const wall = createPlaster('#b87562');
  // Each row is width, foot and top. A stage must start where the previous one ends, or the tower
  // would show a gap.
  for (const [width, foot, top] of [
    [9, 0, 11],
    [8.2, 11, 20],
    [7.2, 20, 28],
    [5.6, 28, 34],
  ]) {
    site.block(wall, width, [foot, top]);
    buildCornice(site, WHITE, width, width, top, 0.9);
    site.around(4, () => {
      // The arch keeps clear of the cornice: the stage from 11 to 20 gets one from 13 to 17.6. The
      // top stage is left out because it carries the glowing discs.
      if (foot < 28) buildBlindArch(site, WHITE, 1.9, [foot + 2, top - 2.4], width / 2, 0.7);
      site.mirrored(() =>
        site.at({ x: width * 0.41, z: width / 2 }, () => buildColumn(site, WHITE, 0.34, [foot, top - 0.9])),
      );
    });
    buildFloodlights(site, width + 1.5, foot + 2, createLampLight(1.2), 6.5);
  }
  site.around(4, () => {
    // The spread makes a new material with the white plaster's pattern, so the glow does not
    // spread to other users of WHITE.
    site.ball({ ...WHITE, glow: createLampLight(1.6) }, [0, 30.8, 2.8], [1.3, 1.3, 0.15]);
    site.rod(IRON, '0,31.8,3 0,30.8,3 0.6,30.5,3', 0.07);
    site.at({ y: 34, z: 3 }, () => buildBalustrade(site, WHITE, 6));
    // Turned four times, this leaning rod forms a mast whose legs nearly meet at 45, inside the
    // gilded ball.
    site.rod(IRON, '1.5,36,1.5 0.6,39,0.6 0.1,45,0.1', 0.1);
  });
  site.turned(GREEN_ROOF, '2.2,34 2.2,35.6 0,37', { sides: 8 });
  // The platforms shrink as the legs close in: 1.92 wide at 38, 1.44 at 40 and 0.96 at 42.
  for (const y of spaceEvenly(38, 42, 3)) site.block(IRON, (46 - y) * 0.24, [y, y + 0.14]);
  site.ball(GOLD, [0, 45.2, 0], 0.4);
}

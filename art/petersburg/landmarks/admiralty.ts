// The Admiralty: a gate, a square of columns, and the needle with its little ship, 72 m up.
import { buildHouse } from '../kit/house';
import { buildColumn, buildCornice, buildFloodlights, buildPortico, spaceEvenly } from '../kit/ornament';
import { buildFigure } from '../kit/statues';
import { GOLD, GREEN_ROOF, PASTELS, createPlaster, createLampLight, WHITE } from '../kit/surfaces';
import { buildBlindArch } from '../kit/windows';
import type { Site } from '../tracer/site';

/**
 * Builds the central tower in layers from the ground to the ship, then a wing with a portico on
 * either side. Tower heights are absolute, so each layer's numbers depend on those of the layer
 * below, and raising one means moving all that stands on it. Details are written for one face or
 * one half and repeated by turning or mirroring. The wings start at 11, half the width of the
 * tower's lowest block, and must follow if that changes.
 */
const WALL = createPlaster(PASTELS.yellow);

function buildTower(site: Site): void {
  site.block(WALL, 22, [0, 19]);
  site.block(WHITE, 22.3, [16, 18.4]);
  buildCornice(site, WHITE, 22, 22, 15.4);
  buildCornice(site, WHITE, 22, 22, 19.6);
  site.around(4, () => buildBlindArch(site, WHITE, 6, [0, 11], 11));
  site.mirrored(() => {
    // The figure stands on the plinth at 3 and is 5 tall, so its head reaches into the globe,
    // which begins at 7.7.
    site.at({ x: 7.6, z: 12, y: 3, scale: 5 }, () => buildFigure(site, WHITE));
    site.ball(WHITE, [7.6, 8.6, 12], 0.9);
    site.box(WHITE, [5.8, 9.4], [0, 3], [11, 13.4]);
    for (const x of [5.4, 10.4]) site.box(WHITE, [x - 0.5, x + 0.5], [0, 14.5], [11, 11.25]);
  });
  site.block(WALL, 14.5, [19, 22]);
  // This core is narrower than the ring of columns at 6.4 and leaves an open walk behind them.
  site.block(WALL, 9.5, [22, 32]);
  site.block(WHITE, 14, [30.6, 32]);
  buildCornice(site, WHITE, 14, 14, 32.6);
  site.around(4, () => {
    site.at({ x: 10, y: 19.6, z: 10, scale: 3.6 }, () => buildFigure(site, WHITE));
    site.lamp([0, 23, 5.6], createLampLight(1.5), 5);
    // The first position is dropped because the corner belongs to the neighbouring side. Four
    // sides of seven give 28 columns, where eight a side would put two in each corner.
    for (const x of spaceEvenly(-6.4, 6.4, 8).slice(1))
      site.at({ x, z: 6.4 }, () => {
        buildColumn(site, WHITE, 0.42, [22, 30.6]);
        // The statue shares the column's x and z and stands on the cornice, whose upper edge is at
        // 32.6.
        site.at({ y: 32.6, scale: 2.2 }, () => buildFigure(site, WHITE));
      });
  });
  site.turned(WALL, '4.8,32 4.8,35.5 5.2,36', { sides: 16 });
  // The dome starts at 36, where the drum ends, and closes to 1.8 at 42, just wide enough to carry
  // the lantern of radius 1.7.
  site.turned(GOLD, '5,36 4.8,38 3.9,40.2 2.6,41.6 1.8,42', { sides: 16, smooth: true });
  site.around(4, () => site.ball(WHITE, [0, 38.2, 4.6], [1.1, 1.1, 0.4]));
  site.turned(WHITE, '1.7,42 1.7,45.5 2.2,46', { sides: 8 });
  site.around(8, () => buildBlindArch(site, WHITE, 0.7, [42.8, 45.2], 1.7));
  site.turned(GOLD, '2.1,46 1.25,47.6 0.14,69', { sides: 8 });
  site.ball(GOLD, [0, 69, 0], 0.45);
  // The ship is a flat outline only 0.2 thick, so it shows its shape from the front and is a thin
  // line from the side.
  site.slab(
    GOLD,
    '-1.3,70.4 -0.8,69.7 0.9,69.7 1.4,70.5 0.6,70.3 0.7,71.4 0.1,71.2 0,72.2 -0.7,71.3 -0.6,70.3',
    [-0.1, 0.1],
  );
  buildFloodlights(site, 21, 7, createLampLight(1), 11);
  site.mirrored(() => site.lamp([4.5, 5, 16], createLampLight(1.2), 7));
  buildFloodlights(site, 15, 24, createLampLight(1), 10);
  for (const y of [38, 50, 63]) buildFloodlights(site, 10, y, createLampLight(1.2), 10);
}

export function buildAdmiralty(site: Site, wing: number): void {
  // The heights add up to 12, the same level at which the portico's columns end.
  const storeys = [
    { height: 4.4, hood: 'none' },
    { height: 4.6, hood: 'shelf' },
    { height: 3, hood: 'frame' },
  ] as const;
  buildTower(site);
  // Half the wing's length is added to 11 so that its inner end meets the tower whatever the
  // length.
  site.mirrored(() =>
    site.at({ x: 11 + wing / 2, z: 8 }, () => {
      buildHouse(site, { length: wing, depth: 15, storeys, wall: WALL, roof: GREEN_ROOF, flood: 1.1 });
      // The portico is 18 wide, so its outer edge stays 1 unit short of the wing's far end.
      site.at({ x: wing / 2 - 10 }, () =>
        buildPortico(site, {
          columns: 6,
          width: 18,
          heights: [4, 12],
          depth: 3,
          field: WALL,
          light: createLampLight(1.6),
        }),
      );
    }),
  );
}

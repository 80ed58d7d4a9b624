// The Alexander Column: one piece of red granite under an angel with a cross, 38.6 m in all.
import { buildCornice, buildFloodlights, spaceEvenly } from '../kit/ornament';
import { buildAngel, buildFigure } from '../kit/statues';
import { BRONZE, GOLD, GRANITE, IRON, RED_GRANITE, createLampLight } from '../kit/surfaces';
import { type Material, rgb } from '../tracer/material';
import type { Site } from '../tracer/site';

/**
 * Stacks the monument from its steps to the cross, using absolute heights throughout. Neighbouring
 * parts overlap slightly in height so that no gap opens between them. The fence and the pedestal
 * reliefs are drawn for the side facing +z and repeated on four sides. Lamps come last and light
 * the pedestal, the shaft and the angel separately.
 */
const DARK_BRONZE: Material = { colour: rgb('#4a4c42'), shine: 0.07 };

function buildFence(site: Site): void {
  for (const y of [0.25, 1.35]) site.box(IRON, [-5.6, 5.6], [y, y + 0.07], [5.56, 5.64]);
  // Bars stand at both ends, about 0.25 apart, so the corner bars coincide with those of the
  // adjoining sides.
  for (const x of spaceEvenly(-5.6, 5.6, 45))
    site.at({ x, z: 5.6 }, () => {
      site.block(IRON, 0.05, [0, 1.55]);
      site.turned(GOLD, '0,1.5 0.06,1.6 0,1.8', { sides: 4 });
    });
}

function buildRelief(site: Site): void {
  // The pedestal's face is at 2.35, so the panel is sunk into the stone and stands out by only
  // 0.07.
  site.box(DARK_BRONZE, [-2, 2], [3, 6.3], [2.3, 2.42]);
  site.mirrored(() => {
    // The small depth scale flattens the angels into a relief. Their wings reach about 6.1, inside
    // the panel's upper edge at 6.3.
    site.at({ x: 1.25, y: 3.1, z: 2.42, scale: [2.6, 2.9, 1.1] }, () => buildAngel(site, DARK_BRONZE));
    site.at({ x: 2.2, y: 7.2, z: 2.2, scale: [2.4, 1.1, 2.4] }, () => buildFigure(site, DARK_BRONZE));
  });
  site.ball(DARK_BRONZE, [0, 4.1, 2.42], [0.55, 0.7, 0.18]);
  site.box(GOLD, [-0.6, 0.6], [5.5, 5.85], [2.4, 2.47]);
}

export function buildAlexanderColumn(site: Site): void {
  // Each step is a block from the ground up, nested in the wider one before it: 9.6 wide to 0.3,
  // 8.7 to 0.6, 7.8 to 0.9 and 6.9 to 1.2.
  for (let step = 0; step < 4; step++) site.block(GRANITE, 9.6 - step * 0.9, [0, 0.3 + step * 0.3]);
  site.block(RED_GRANITE, 5.6, [1, 2.3]);
  site.block(DARK_BRONZE, 5.2, [2.3, 2.7]);
  site.block(RED_GRANITE, 4.7, [2.7, 7]);
  buildCornice(site, DARK_BRONZE, 4.7, 4.7, 7.2, 0.65);
  site.around(4, () => {
    buildFence(site);
    buildRelief(site);
  });
  site.turned(DARK_BRONZE, '2,7.2 2,7.8 2.25,8 2.25,8.35 1.75,8.7', { sides: 32 });
  // The shaft begins 0.1 below the top of its bronze base and ends 0.2 inside the capital.
  site.turned(RED_GRANITE, '1.58,8.6 1.56,15 1.32,28.6', { sides: 32 });
  site.turned(DARK_BRONZE, '1.42,28.4 1.42,28.7 1.34,28.8 1.4,29.2 1.85,29.7', { sides: 32 });
  site.block(DARK_BRONZE, 3.8, [29.7, 30.2]);
  site.turned(DARK_BRONZE, '1.2,30.2 1.2,32 1.35,32.1 1.1,32.7 0,33.2', { sides: 20 });
  site.at({ x: 0.3, y: 33, scale: 4.4 }, () => buildAngel(site, BRONZE));
  site.at({ x: -0.55, z: 0.6 }, () => {
    // The top of this bar sets the full height of the monument, 38.6.
    site.block(BRONZE, 0.18, [32.8, 38.6]);
    site.block(BRONZE, 1.7, [37.4, 37.58], 0.18);
  });
  buildFloodlights(site, 7.5, 3, createLampLight(1.2), 6);
  // The lamps on the left are about twice as strong as those on the right, which gives the round
  // shaft a light and a dark side.
  for (const y of [5, 13, 21, 29]) {
    site.lamp([-7, y, 3.5], rgb('#ffe6c4', 1.7), 7);
    site.lamp([7, y, -2], rgb('#ffe6c4', 0.8), 7);
  }
  buildFloodlights(site, 6, 33, createLampLight(3), 6);
}

// St Isaac's cathedral: a gilded dome on a ring of granite columns, 101 m to the cross.
import { column, cornice, cross, dome, domeProfile, floodlights, portico } from '../kit/ornament';
import { figure } from '../kit/statues';
import { BRONZE, GOLD, plaster, RED_GRANITE, warm } from '../kit/surfaces';
import { blindArch } from '../kit/windows';
import type { Site } from '../tracer/site';

const MARBLE = plaster('#b9b2a8');

function belfry(site: Site): void {
  site.block(MARBLE, 9, [38, 51]);
  site.around(4, () => {
    blindArch(site, MARBLE, 3.6, [41, 49], 4.5);
    site.mirrored(() => site.at({ x: 3.7, z: 5 }, () => column(site, RED_GRANITE, 0.6, [40, 50])));
  });
  cornice(site, MARBLE, 10, 10, 52, 1.6);
  dome(site, GOLD, 4.4, 52, 5);
  cross(site, 57, 4);
  floodlights(site, 12, 44, warm(0.9), 11);
}

export function isaac(site: Site): void {
  site.block(MARBLE, 84, [0, 29], 50);
  cornice(site, MARBLE, 84, 50, 30, 2);
  site.block(MARBLE, 62, [29, 38], 48);
  cornice(site, MARBLE, 62, 48, 39, 1.6);
  site.at({ z: 25 }, () => {
    const light = warm(1.5);
    portico(site, {
      columns: 8,
      width: 42,
      heights: [6, 26],
      depth: 10,
      field: BRONZE,
      trim: MARBLE,
      shaft: RED_GRANITE,
      light,
    });
    site.mirrored(() => site.at({ x: 32 }, () => blindArch(site, MARBLE, 5, [11, 23], 0, 1)));
    for (const x of [-36, -14, 14, 36]) site.lamp([x, 18, 22], warm(1.2), 20);
  });
  for (const z of [-18, 18]) site.mirrored(() => site.at({ x: 25, z }, () => belfry(site)));
  site.turned(MARBLE, '17,38 17,45 12.4,45 12.4,59 16.8,59 16.8,61 17.6,62 13,62 13,68 13.8,68.5 13.8,69.3 0,69.3', {
    sides: 32,
  });
  site.around(24, (i) => {
    site.at({ z: 15.7 }, () => column(site, RED_GRANITE, 0.9, [45, 59], BRONZE));
    site.at({ y: 62, z: 16.4, scale: 4 }, () => figure(site, BRONZE));
    if (i % 2) blindArch(site, MARBLE, 2.4, [48, 56], 12.4);
    else site.at({ turn: 7.5 }, () => site.lamp([0, 47, 14.4], warm(2.6), 8));
  });
  const cap = domeProfile(13.2, 69.3, 15.5);
  site.turned(GOLD, cap, { sides: 32, smooth: true });
  site.around(24, () =>
    site.rod(
      GOLD,
      cap.map(([radius, y]) => [0, y, radius]),
      0.28,
    ),
  );
  site.turned(GOLD, '3.6,84 3.6,85.5 2,85.5 2,91 3.3,91.3 3.3,92');
  site.around(8, () => site.at({ z: 2.8 }, () => column(site, GOLD, 0.3, [85.5, 91])));
  dome(site, GOLD, 2.8, 92, 3);
  cross(site, 95, 6.5);
  floodlights(site, 28, 66, warm(2), 20);
  floodlights(site, 46, 36, warm(1), 18);
  floodlights(site, 17, 88, warm(1), 14);
}

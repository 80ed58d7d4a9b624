// The Winter Palace: green, white and gold, with a crowd of statues on its roof.
import { heightOf, house, type House } from '../kit/house';
import { pediment } from '../kit/ornament';
import { GOLD, plaster, WHITE } from '../kit/surfaces';
import type { Site } from '../tracer/site';

export function winterPalace(site: Site, length: number): void {
  const plan: House = {
    length,
    depth: 20,
    wall: plaster('#74a999'),
    storeys: [
      { height: 6, hood: 'arch' },
      { height: 6.4, hood: 'bow' },
      { height: 4.6, hood: 'gable' },
    ],
    bay: 3.9,
    order: 'columns',
    capitals: { ...GOLD, glow: undefined },
    parapet: 'statues',
    flood: 1.6,
    lit: 0.45,
    ends: true,
  };
  house(site, plan);
  for (const x of [10 - length / 2, 0, length / 2 - 10])
    site.at({ x, y: 0.02, z: 3.5 }, () => {
      house(site, { ...plan, length: 20.4, depth: 8 });
      pediment(site, plan.wall, WHITE, 13, heightOf(plan) + 0.3, [-3, 0.9]);
    });
}

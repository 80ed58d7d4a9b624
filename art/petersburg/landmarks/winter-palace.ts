// The Winter Palace: green, white and gold, with a crowd of statues on its roof.
import { heightOf, buildHouse, type House } from '../kit/house';
import { buildPediment } from '../kit/ornament';
import { GOLD, createPlaster, WHITE } from '../kit/surfaces';
import type { Site } from '../tracer/site';

/**
 * Builds one long house and sets three shorter, shallower ones into its front, at both ends and in
 * the middle. They share one plan, so storeys and heights agree, and `heightOf(plan)` places the
 * pediments of all three.
 */
export function buildWinterPalace(site: Site, length: number): void {
  const plan: House = {
    length,
    depth: 20,
    wall: createPlaster('#74a999'),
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
  buildHouse(site, plan);
  // The outer blocks reach 0.2 past the ends of the palace, so their side walls don't coincide
  // with its own.
  for (const x of [10 - length / 2, 0, length / 2 - 10])
    site.at({ x, y: 0.02, z: 3.5 }, () => {
      buildHouse(site, { ...plan, length: 20.4, depth: 8 });
      buildPediment(site, plan.wall, WHITE, 13, heightOf(plan) + 0.3, [-3, 0.9]);
    });
}

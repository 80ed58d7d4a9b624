/** Figures about the avenue's traffic, for debugging. */
import { round } from '../../../foundation/helpers';
import type { Scene } from '../scene';
import { roofOf } from './models';
import { fadeAt, type Roads } from './roads';

export function avenueReport({ avenue }: Roads, scene: Scene | null) {
  if (!scene?.pictured) return [];
  const { cam } = scene.pictured;
  return avenue.map((car) => ({
    id: car.id,
    x: round(car.x, 1),
    z: round(car.z, 1),
    near: round(car.near, 1),
    away: car.away,
    wait: car.wait,
    top: Math.round(roofOf(cam, car)),
    top0: Math.round(roofOf(cam, { ...car, z: car.z0 })),
    a: round(fadeAt(car.z), 2),
    a0: round(fadeAt(car.z0), 2),
    H: scene.height,
  }));
}

/** Returns the position and the visibility of each vehicle on the avenue, for debugging. */
import { round } from '../../../foundation/helpers';
import type { CityScene } from '../scene';
import { getTopEdge } from './models';
import { getVehicleOpacity, type Roads } from './roads';

/**
 * Without a pictured scene there is no camera to project with, so the list is empty.
 */
export function reportAvenueTraffic({ avenue }: Roads, scene: CityScene | null) {
  if (!scene?.pictured) return [];
  const { cam } = scene.pictured;
  // `top0` and `a0` describe the place where the car first appeared: it came in unseen if `a0` is
  // 0 or `top0` is at least `H`. `top` is Infinity for a car wholly behind the camera.
  return avenue.map((car) => ({
    id: car.id,
    x: round(car.x, 1),
    z: round(car.z, 1),
    near: round(car.near, 1),
    away: car.away,
    wait: car.wait,
    top: Math.round(getTopEdge(cam, car)),
    top0: Math.round(getTopEdge(cam, { ...car, z: car.z0 })),
    a: round(getVehicleOpacity(car.z), 2),
    a0: round(getVehicleOpacity(car.z0), 2),
    H: scene.height,
  }));
}

// What stands where in the stadium, in metres, and the camera that sees it.
import { FB3D } from '../../src/themes/football/pictures';
import { lens } from '../brush/lens';

export * from '../../src/themes/football/stadium/site';

export type Match = 'day' | 'night' | 'night-empty';

export const camera = lens(FB3D.eye, FB3D.tgt, FB3D.f, [-FB3D.view[0] * FB3D.f, -FB3D.view[1] * FB3D.f]);

/** The stand runs past both edges of the picture. */
export const [WEST, EAST] = [-104, 80];

/** An upright rectangle that faces the pitch. */
export const wall = (left: number, right: number, bottom: number, top: number, z: number): string =>
  camera.face([left, bottom, z], [left, top, z], [right, top, z], [right, bottom, z]);

/** Places across the stand at even steps, with one on the goal's centre plus `offset`. */
export function across(step: number, offset = 0): number[] {
  const first = Math.floor(WEST / step);
  return Array.from({ length: Math.ceil(EAST / step) - first + 1 }, (_, at) => (first + at) * step + offset);
}

// The stadium's measures in metres, and the camera of its pictures.
import { STADIUM_PICTURES } from '../../src/themes/football/pictures';
import { createLens } from '../brush/lens';

export * from '../../src/themes/football/stadium/site';

export type Match = 'day' | 'night' | 'night-empty';

export const camera = createLens(STADIUM_PICTURES.eye, STADIUM_PICTURES.tgt, STADIUM_PICTURES.f, [
  -STADIUM_PICTURES.view[0] * STADIUM_PICTURES.f,
  -STADIUM_PICTURES.view[1] * STADIUM_PICTURES.f,
]);

/** The ends of the stand, which are outside the picture. */
export const [WEST, EAST] = [-104, 80];

/** A vertical rectangle that faces the pitch. */
export const wall = (left: number, right: number, bottom: number, top: number, z: number): string =>
  camera.face([left, bottom, z], [left, top, z], [right, top, z], [right, bottom, z]);

/** Evenly spaced positions along the stand. One is at the middle of the goal plus `offset`. */
export function across(step: number, offset = 0): number[] {
  const first = Math.floor(WEST / step);
  return Array.from({ length: Math.ceil(EAST / step) - first + 1 }, (_, at) => (first + at) * step + offset);
}

// What stands where in the stadium, in metres, and the camera that sees it.
import { FB3D } from '../../src/themes/football/pictures';
import { lens, type Place } from '../brush/lens';

export type Match = 'day' | 'night' | 'night-empty';

export const camera = lens(FB3D.eye, FB3D.tgt, FB3D.f, [-FB3D.view[0] * FB3D.f, -FB3D.view[1] * FB3D.f]);

/** The stand runs past both edges of the picture. */
export const [WEST, EAST] = [-104, 80];

export const GOAL = { half: 3.66, height: 2.44 };
export const BOARDS_Z = -4.5;
export const SCREEN = { left: -4, right: 7.5, top: 25.6, bottom: 20.2, z: -25.85 };
export const FLOODLIGHTS: Place[] = [
  [-34, 39.2, -21.4],
  [34, 39.2, -21.4],
];
export const ROOF_LINE: Place = [0, 34, -52];

export interface Tier {
  rows: number;
  floor: number;
  rise: number;
  front: number;
  tread: number;
}

export const LOWER: Tier = { rows: 22, floor: 1.2, rise: 0.41, front: -7.5, tread: 0.773 };
export const UPPER: Tier = { rows: 26, floor: 13.3, rise: 0.545, front: -26, tread: 0.77 };

export const seatAt = (tier: Tier, row: number, x: number): Place => [
  x,
  tier.floor + tier.rise * row,
  tier.front - tier.tread * (row + 0.68),
];

/** An upright rectangle that faces the pitch. */
export const wall = (left: number, right: number, bottom: number, top: number, z: number): string =>
  camera.face([left, bottom, z], [left, top, z], [right, top, z], [right, bottom, z]);

/** Places across the stand at even steps, with one on the goal's centre plus `offset`. */
export function across(step: number, offset = 0): number[] {
  const first = Math.floor(WEST / step);
  return Array.from({ length: Math.ceil(EAST / step) - first + 1 }, (_, at) => (first + at) * step + offset);
}

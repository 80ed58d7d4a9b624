/** The stadium's dimensions in metres. The scripts in `art/fb3d` make the pictures with the same values. */
import type { Point3D } from '../../scene/projection';

export const GOAL = { half: 3.66, height: 2.44 };
export const BOARDS_Z = -4.5;
export const SCREEN = { left: -4, right: 7.5, top: 25.6, bottom: 20.2, z: -25.85 };
export const FLOODLIGHTS: Point3D[] = [
  [-34, 39.2, -21.4],
  [34, 39.2, -21.4],
];
export const ROOF_LINE: Point3D = [0, 34, -52];

export interface StandTier {
  rows: number;
  floor: number;
  rise: number;
  front: number;
  tread: number;
}

export const LOWER_TIER: StandTier = { rows: 22, floor: 1.2, rise: 0.41, front: -7.5, tread: 0.773 };
export const UPPER_TIER: StandTier = { rows: 26, floor: 13.3, rise: 0.545, front: -26, tread: 0.77 };

/**
 * Rows count from 0 at the front. Each further row is `rise` higher and `tread` farther back,
 * towards smaller z. The seat lies 0.68 of a tread behind the row's front edge: row 0 of the lower
 * tier is at height 1.2 and z = -7.5 - 0.773 * 0.68 = -8.03.
 */
export const getSeat = (tier: StandTier, row: number, x: number): Point3D => [
  x,
  tier.floor + tier.rise * row,
  tier.front - tier.tread * (row + 0.68),
];

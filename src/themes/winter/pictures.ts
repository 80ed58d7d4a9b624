import { QZ } from '../../foundation/qz';
import type { Cell } from '../scene/cell';

function row(name: string, count: number, [x, y, width, height]: Cell): Record<string, Cell> {
  return Object.fromEntries(
    Array.from({ length: count }, (_, at) => [`${name}${at}`, [x + at * width, y, width, height]]),
  );
}

/**
 * Where the pictures of the sleigh, the gifts and the snowflakes are on their sprite sheet. `art/wn3d` makes the sheet
 * from this table.
 */
export const WINTER_PICTURES: { sheet: string; sprites: Record<string, Cell> } = {
  sheet: 'img/wn3d/sprites.webp',
  sprites: {
    ...row('santa', 4, [0, 0, 600, 180]),
    ...row('gift', 5, [0, 180, 48, 48]),
    ...row('flake', 6, [240, 180, 72, 72]),
  },
};

QZ.WN3D = WINTER_PICTURES;

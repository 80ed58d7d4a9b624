import { expect, test } from 'vitest';
import { findTileDropPosition } from './drop-position';

/** Four tiles in two rows, 0 and 1 above 2 and 3. Each is 100 px wide and 80 px high. */
const TILES = [
  [0, 0],
  [100, 0],
  [0, 80],
  [100, 80],
].map(([left = 0, top = 0]) => ({ left, top, width: 100, height: 80 }));

const CASES: [where: string, x: number, y: number, expected: [tile: number, after: boolean]][] = [
  ['left of a tile’s middle', 120, 30, [1, false]],
  ['right of it', 180, 30, [1, true]],
  ['on its lowest quarter', 10, 65, [0, true]],
  ['over the first row', 60, -30, [0, false]],
  ['under the last', 160, 300, [3, true]],
  ['in the middle of four, the first', 100, 80, [0, true]],
];
test.each(CASES)('finds the position for a tile that is dropped %s', (_, x, y, [tile, after]) => {
  expect(findTileDropPosition({ x, y }, TILES)).toEqual({ tile, after });
});

test('an empty grid has no position for a dropped tile', () => {
  expect(findTileDropPosition({ x: 1, y: 1 }, [])).toBeNull();
});

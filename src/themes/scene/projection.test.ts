import { expect, test } from 'vitest';
import { SPB3D, type Wall } from '../petersburg/pictures';
import { basisOf, depthOf, pixelOf, type Point, tangentOf } from './projection';

test.each<[Wall, Point, number, number]>([
  ['neva', [-150, 126, -370], 717, 85],
  ['bridge', [72, 33.6, -214], 1276, 255],
  ['palace', [5, 38.6, -40], 638, 196],
  ['spas', [0, 73.6, -85], 595, 175],
])('in the picture "%s" the point %j lies at %d, %d', (wall, point, x, y) => {
  expect(pixelOf(SPB3D[wall], point).slice(0, 2).map(Math.round)).toEqual([x, y]);
});

test('a point behind the eye is projected from half a metre ahead, and keeps its true depth', () => {
  const basis = basisOf({ eye: [0, 2, 0], tgt: [0, 2, -1] });
  expect(tangentOf(basis, [1, 1, 3])).toEqual([2, 2, 0.5]);
  expect(depthOf(basis, [1, 1, 3])).toBe(-3);
});

/*
 * Checks the projection against known pixel positions in four pictures, and its handling of points
 * behind the camera.
 */
import { expect, test } from 'vitest';
import { PETERSBURG_PICTURES, type Wall } from '../petersburg/pictures';
import { getCameraAxes, getDepth, projectToPixels, type Point3D, projectToTangents } from './projection';

test.each<[Wall, Point3D, number, number]>([
  ['neva', [-150, 126, -370], 717, 85],
  ['bridge', [72, 33.6, -214], 1276, 255],
  ['palace', [5, 38.6, -40], 638, 196],
  ['spas', [0, 73.6, -85], 595, 175],
])('in the picture "%s" the point %j lies at %d, %d', (wall, point, x, y) => {
  expect(projectToPixels(PETERSBURG_PICTURES[wall], point).slice(0, 2).map(Math.round)).toEqual([x, y]);
});

test('a point behind the camera is projected from half a metre ahead of it, and keeps its true depth', () => {
  const basis = getCameraAxes({ eye: [0, 2, 0], tgt: [0, 2, -1] });
  // From the eye the point is 1 m to the right, 1 m down and 3 m behind; divided by 0.5, both
  // offsets give 2.
  expect(projectToTangents(basis, [1, 1, 3])).toEqual([2, 2, 0.5]);
  expect(getDepth(basis, [1, 1, 3])).toBe(-3);
});

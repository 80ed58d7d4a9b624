/*
 * Checks the geometry of `fitCamera` with numbers instead of drawn output: exact placements, gaps
 * at the window's edges and landmarks beside the title. The remaining tests pin what feeds the
 * painting: the horizon lines passed to the camera, the pictures needed at a given lamplight, and
 * the mask of the canal's water. No test needs a canvas or a loaded picture.
 */
import { expect, test } from 'vitest';
import { round } from '../../../foundation/helpers';
import { getHorizonLines } from '../scene-data';
import type { Point3D } from '../../scene/projection';
import type { Wall } from '../pictures';
import { listNeededPictures } from '../picture-supply';
import { WALLS } from '../walls';
import { maskWater } from './canal';
import { fitCamera } from './fit';

// The focal length of the first row follows the width, 1.15 × 400 = 460. In the second, 1.15 ×
// 1600 = 1840 would push the spire too high, so its margin keeps the value lower. The yard has no
// anchor, so its `gy` is 0.42 × 800 = 336 whatever the line is.
test.each<[Wall, number, number, number, Record<string, number>]>([
  ['neva', 400, 800, 248, { f: 460, gx: 220, gy: 229.59, x: -378, y: 36.39, s: 0.575, horizon: 234.19 }],
  ['neva', 1600, 900, 279, { f: 716.06, gx: 880, gy: 250.35 }],
  ['yard', 400, 800, 248, { f: 496, gx: 200, gy: 336, x: -186.88, y: -184.8 }],
])('the picture "%s" fits a window of %d × %d with its horizon line at %d', (wall, width, height, line, fit) => {
  const cam = fitCamera(wall, width, height, line);
  // A precision of 1.9 digits allows a difference of about 0.006, just enough for expected values
  // rounded to two decimals.
  const near = Object.entries(fit).map(([name, value]) => [name, expect.closeTo(value, 1.9)]);
  expect({ ...cam, ...cam.img }).toMatchObject(Object.fromEntries(near));
});

test('no window shows a picture’s side edge, nor the lower edge of a street', () => {
  const sizes = [
    [320, 900],
    [390, 844],
    [844, 390],
    [1440, 900],
    [3440, 1000],
  ] as const;
  const gaps = WALLS.flatMap(([wall]) =>
    sizes.flatMap(([width, height]) =>
      [false, true].flatMap((covered) => {
        const { x, y, w, h } = fitCamera(wall, width, height, getHorizonLines(height, 380).river, {
          top: 40,
          covered,
        }).img;
        // The river views don't list `bottom` in `cover`, so their pictures may end above the
        // window's lower edge.
        const floor = wall === 'neva' || wall === 'bridge' ? 0 : height - y - h;
        return round(Math.max(x, width - x - w, floor)) > 0 ? `${wall} ${width}` : [];
      }),
    ),
  );
  expect(gaps).toEqual([]);
});

test.each<[Wall, string, Point3D]>([
  ['palace', 'angel', [5, 38.6, -40]],
  ['spas', 'cross', [0, 73.6, -85]],
  ['nevsky', 'glass globe', [21, 38.8, -49]],
  ['bridge', 'far bank', [0, 0, -200]],
])('on a page with panes, the picture "%s" shows its %s beside the title', (wall, _, point) => {
  for (const [width, height] of [
    [1000, 700],
    [1440, 900],
    [1920, 1080],
  ] as const) {
    const [x, y] = fitCamera(wall, width, height, 374, { top: 40, covered: true }).P(point);
    expect([x / width > 0.45, x / width < 0.78, y > 40, y < 100]).toEqual([true, true, true, true]);
  }
});

test('the horizon line follows the first card, within limits', () => {
  expect([
    getHorizonLines(800, null),
    getHorizonLines(800, 300),
    getHorizonLines(800, 790),
    getHorizonLines(300, null),
  ]).toEqual([
    { river: 248, bridge: 208 },
    { river: 282, bridge: 242 },
    { river: 480, bridge: 480 },
    { river: 160, bridge: 160 },
  ]);
});

test.each([
  [0.02, 'dull leaf1-dull leaf2-dull'],
  [0.5, 'dull night leaf1-dull leaf2-dull'],
  [0.55, 'dull night leaf1-night leaf2-night'],
  [0.98, 'night leaf1-night leaf2-night'],
])('with the lights at %d the bridge needs the pictures: %s', (lit, names) => {
  // The order of the names matters too. At 0.5 the city already blends two pictures while the
  // leaves still use one.
  expect(listNeededPictures({ wall: 'bridge', lit, variant: 'dull' })).toEqual(
    names.split(' ').map((name) => `bridge-${name}`),
  );
});

const pixels = (...alphas: number[]) => Uint8ClampedArray.from(alphas.flatMap((alpha) => [10, 20, 30, alpha]));

test('only half-transparent pixels are the canal’s water', () => {
  const city = pixels(0, 1, 235, 236, 255);
  // `maskWater` changes the array in place, so it must be called before `city` is listed for the
  // comparison.
  expect([maskWater(city), city]).toEqual([2, pixels(0, 255, 255, 0, 0)]);
});

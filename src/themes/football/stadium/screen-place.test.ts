import { expect, test } from 'vitest';
import { freePlace } from './screen-place';

const rect = (x: number, y: number, w: number, h: number) => ({ x, y, w, h });

test.each([
  ['where it belongs, when nothing lies there', [], rect(600, 50, 100, 50)],
  ['beside what lies there', [rect(560, 40, 100, 60)], rect(678, 50, 100, 50)],
  ['smaller, where the gap over a pane is low', [rect(0, 82, 1000, 300)], rect(630, 50, 40, 20)],
  ['nowhere, rather than cut', [rect(0, 60, 1000, 300)], null],
])('the big screen hangs %s', (_, taken, place) => {
  const found = freePlace(rect(600, 50, 100, 50), taken, rect(0, 40, 1000, 100));
  if (!place || !found) return expect(found).toBe(place);
  expect([found.w, found.h]).toEqual([place.w, place.h]);
  expect(Math.hypot(found.x - place.x, found.y - place.y)).toBeLessThan(20);
});

import { expect, test } from 'vitest';
import { findFreePlace } from './screen-place';

const rect = (x: number, y: number, w: number, h: number) => ({ x, y, w, h });

/** Matches a number that differs from `value` by less than ten pixels. */
const near = (value: number): unknown => expect.closeTo(value, -1.3);

test.each([
  ['where it belongs, when nothing lies there', [], rect(600, 50, 100, 50)],
  ['beside what lies there', [rect(560, 40, 100, 60)], rect(678, 50, 100, 50)],
  ['smaller, where the gap over a pane is low', [rect(0, 82, 1000, 300)], rect(630, 50, 40, 20)],
  ['nowhere, rather than cut', [rect(0, 60, 1000, 300)], null],
])('the stadium’s screen is placed %s', (_, taken, place) => {
  const found = findFreePlace(rect(600, 50, 100, 50), taken, rect(0, 40, 1000, 100));
  expect(found).toEqual(place && { ...place, x: near(place.x), y: near(place.y) });
});

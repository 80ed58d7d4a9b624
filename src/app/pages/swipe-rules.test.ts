import { expect, test } from 'vitest';
import { isSwipeComplete, detectSwipeAxis, findSwipeDestination } from './swipe-rules';

const ORDER = ['overview', 'assets', 'analytics', 'operations'];

test.each([
  ['overview', 'assets', null],
  ['analytics', 'operations', 'assets'],
  ['operations', null, 'analytics'],
  ['settings', null, 'analytics'],
  ['voice', null, 'analytics'],
  ['themes', null, 'set-look'],
  ['opsall', null, 'operations'],
])('from %s a swipe leads to %s or %s', (view, next, before) => {
  const place = { view, lastMain: 'analytics', order: ORDER };
  expect([findSwipeDestination(place, 1), findSwipeDestination(place, -1)]).toEqual([next, before]);
});

test('a swipe counts when it is long, or a quick flick', () => {
  expect(isSwipeComplete(-86, 2000, 390)).toBe(true);
  expect(isSwipeComplete(82, 2000, 390)).toBe(false);
  expect(isSwipeComplete(41, 80, 390)).toBe(true);
  expect(isSwipeComplete(39, 20, 390)).toBe(false);
});

test('the first ten pixels decide between a swipe and a scroll', () => {
  expect(detectSwipeAxis(7, 7)).toBeNull();
  expect(detectSwipeAxis(-12, 7)).toBe('horizontal');
  expect(detectSwipeAxis(12, 9)).toBe('vertical');
});

import { afterEach, expect, test, vi } from 'vitest';
import { canHaveSplitSince } from './split-guard';

afterEach(() => vi.useRealTimers());

test.each([
  ['late in the evening in Moscow', 'the next morning there', '03T20:00Z', '04T04:00Z', true],
  ['after the opening in Sydney', 'in the same session', '03T23:10Z', '04T02:00Z', false],
  ['after the opening in New York', 'before the closing', '03T14:30Z', '03T21:00Z', false],
])('a share that was bought %s: a split is possible %s', (_, __, bought, now, isPossible) => {
  vi.useFakeTimers({ now: Date.parse(`2026-03-${now}`) });
  expect(canHaveSplitSince(Date.parse(`2026-03-${bought}`))).toBe(isPossible);
});

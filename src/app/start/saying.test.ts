import { expect, test } from 'vitest';
import { pickRandomIndex, getSaying } from './saying';
import { SAYINGS } from './sayings';
import { SAYINGS_ZH } from './sayings-zh';

/** Creates a replacement for `Math.random` that returns these numbers in order, and then repeats the last one. */
function draws(...numbers: number[]): () => number {
  let at = 0;
  return () => numbers[Math.min(at++, numbers.length - 1)] ?? 0;
}

test('two starts in a row show different quotations, and the random choice always ends', () => {
  expect(pickRandomIndex(30, null, draws(0.5))).toBe(15);
  expect(pickRandomIndex(30, 15, draws(0.5, 0.51, 0.9))).toBe(27);
  expect(pickRandomIndex(1, 0, draws(0.5))).toBe(0);
  expect(pickRandomIndex(30, 15, draws(0.5))).toBe(15);
});

test('there are thirty quotations, each in three languages and short enough for a phone', () => {
  expect([SAYINGS.length, SAYINGS_ZH.length]).toEqual([30, 30]);
  for (const [index] of SAYINGS.entries()) {
    for (const base of ['ru', 'en', 'zh']) {
      const { text, author: who, role } = getSaying(index, base) ?? { text: '', author: '', role: '' };
      expect(text && who && role).toBeTruthy();
      expect(text.length).toBeLessThanOrEqual(140);
      expect(role.length).toBeLessThanOrEqual(50);
    }
  }
  expect(getSaying(30, 'ru')).toBeNull();
});

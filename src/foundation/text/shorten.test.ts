import { expect, test } from 'vitest';
import { shortenText } from './shorten';

test.each([
  ['🚀🚀', '🚀🚀'],
  ['🚀🚀🚀', '🚀🚀…'],
  ['a bc', 'a…'],
])('a text with at most two characters of %j is %j', (text, shown) => {
  expect(shortenText(text, 2)).toBe(shown);
});

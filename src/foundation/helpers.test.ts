/*
 * Checks the helpers for numbers, lists, bytes and events by their results alone, without a page
 * or a simulated device. Several cases pin down what a caller could easily overlook: which limit
 * wins, whether a list is copied, and which listeners an event still reaches.
 */
import { expect, test, vi } from 'vitest';
import { off, on, emit } from './bus';
import { base64ToBytes, bytesToBase64, utf8Decode, utf8Encode } from './bytes';
import { clamp, round, getSignClass } from './helpers';
import { sortAndDedupeByTime, sum } from './lists';

test('numbers are rounded, limited to a range, summed up and given a class for their sign', () => {
  // −2.5 gives −2 because halves go up, not away from zero. With crossed limits the lower one
  // wins: clamp(5, 10, 0) is max(10, min(0, 5)) = 10.
  expect([round(2.5), round(-2.5), round(1.2345, 2), clamp(5, 10, 0), clamp(5, 0, 3)]).toEqual([3, -2, 1.23, 10, 3]);
  expect([getSignClass(1), getSignClass(-1), getSignClass(0), getSignClass(null), getSignClass(NaN)]).toEqual([
    'pos',
    'neg',
    'flat',
    'flat',
    'flat',
  ]);
  expect([sum([]), sum([1, 2]), sum([{ v: 1 }, { v: null }], ({ v }) => v)]).toEqual([0, 3, 1]);
});

test('records are sorted by time, and the last of those with the same time is kept', () => {
  const rising = [{ t: 1 }, { t: 2 }];
  // `toBe` demands the same array, so an ordered list must not be copied.
  expect(sortAndDedupeByTime(rising)).toBe(rising);
  const falling = [{ t: 2 }, { t: 1 }];
  // A falling list is reversed into a new array, and the caller's list still begins with 2.
  expect([sortAndDedupeByTime(falling), falling[0]?.t]).toEqual([[{ t: 1 }, { t: 2 }], 2]);
  expect(
    sortAndDedupeByTime([
      { t: 2, n: 'a' },
      { t: 1, n: '' },
      { t: 2, n: 'b' },
    ]),
  ).toEqual([
    { t: 1, n: '' },
    { t: 2, n: 'b' },
  ]);
  // A step of 0 is neither rising nor falling, so even this short list must reach the branch that
  // removes duplicates.
  expect(
    sortAndDedupeByTime([
      { t: 1, n: 'a' },
      { t: 1, n: 'b' },
    ]),
  ).toEqual([{ t: 1, n: 'b' }]);
});

test('texts and bytes are converted to UTF-8 and base64 and back', () => {
  const text = 'Привет, 中文 🙂';
  const long = utf8Encode(text.repeat(5000));
  expect(utf8Decode(base64ToBytes(bytesToBase64(long)))).toBe(text.repeat(5000));
  expect(base64ToBytes('SGVs\r\nbG8=')).toEqual(utf8Encode('Hello'));
  expect(bytesToBase64(new Uint8Array([1, 2]))).toBe('AQI=');
  // A lone surrogate has no UTF-8 form and becomes the replacement character U+FFFD.
  expect([...utf8Encode('\ud800')]).toEqual([0xef, 0xbf, 0xbd]);
});

test('an event calls all listeners that were registered when it was emitted, even if one throws', () => {
  const heard: string[] = [];
  const report = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const late = (): void => {
    heard.push('late');
  };
  const last = (): void => {
    heard.push('last');
  };
  const first = (): void => {
    heard.push('first');
    off('quotes', last);
    on('quotes', late);
    throw new Error('broken');
  };
  const remove = on('quotes', first);
  on('quotes', first);
  on('quotes', last);
  // Takes back only the first of the two registrations, so `first` is still called once.
  remove();
  emit('quotes');
  expect([heard, report.mock.calls[0]?.[0]]).toEqual([['first', 'last'], 'handler quotes']);
  off('quotes', first);
  emit('quotes');
  // The second event reaches only `late`, because `last` and `first` have been removed by now.
  expect(heard).toEqual(['first', 'last', 'late']);
});

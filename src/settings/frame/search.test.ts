/*
 * Runs the search on the real index of settings, in Russian and in English, and compares the keys
 * and order of the hits. A fixed set of keys plays the part of rows that aren't on their pages.
 */
import { afterEach, expect, test } from 'vitest';
import { i18n } from '../../foundation/i18n';
import '../../lang/en';
import { searchSettings } from './search';

/**
 * `bio` is replaced by its parent `pin`, while `tray` has no parent and disappears from the
 * results.
 */
const NOT_HERE = new Set(['tray', 'auto', 'bio']);
const keys = (typed: string): string[] => searchSettings(typed, ([key]) => !NOT_HERE.has(key)).map(([key]) => key);

// The chosen language outlives a test, so it is set back after each one.
afterEach(() => i18n.set('ru'));

test.each([
  ['ru', '  ', []],
  ['ru', ' UTC ', ['tz']],
  ['ru', 'ОФОРМЛЕНИЕ', ['theme', 'skins', 'lang', 'tz', 'scale']],
  ['ru', 'трей', []],
  ['ru', 'восстановить', ['accrestore', 'files']],
  // The fingerprint setting needs a PIN, so the search finds the PIN setting instead.
  ['ru', 'отпечаток', ['pin']],
  ['en', 'logout', ['accdel', 'accout']],
  ['en', 'timezone', ['tz']],
  ['en', 'photo', ['accprofile']],
  ['en', 'font', ['scale']],
  ['en', 'шрифт', ['scale']],
  ['en', 'оформление', []],
])('in %s "%s" finds %j', (lang, typed, hits) => {
  i18n.set(lang);
  expect(keys(typed)).toEqual(hits);
});

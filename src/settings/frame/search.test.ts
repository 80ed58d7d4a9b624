import { afterEach, expect, test } from 'vitest';
import { i18n } from '../../foundation/i18n';
import '../../lang/en';
import { found } from './search';

const keys = (typed: string): string[] => found(typed).map(([key]) => key);

afterEach(() => i18n.set('ru'));

test.each([
  ['ru', '  ', []],
  ['ru', ' UTC ', ['tz']],
  ['ru', 'ОФОРМЛЕНИЕ', ['theme', 'skins', 'lang', 'tz', 'scale']],
  ['ru', 'трей', []],
  ['ru', 'отпечаток', ['bio']],
  ['en', 'font', ['scale']],
  ['en', 'шрифт', ['scale']],
  ['en', 'оформление', []],
])('in %s "%s" finds %j', (lang, typed, hits) => {
  i18n.set(lang);
  expect(keys(typed)).toEqual(hits);
});

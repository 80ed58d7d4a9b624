import { afterEach, expect, test } from 'vitest';
import { i18n } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html } from '../../foundation/text/markup';
import '../../lang/en';
import { found } from './search';

const keys = (typed: string): string[] => found(typed).map(([key]) => key);

afterEach(() => i18n.set('ru'));

test.each([
  ['ru', '  ', []],
  ['ru', ' UTC ', ['tz']],
  ['ru', 'ОФОРМЛЕНИЕ', ['theme', 'lang', 'tz', 'scale']],
  ['ru', 'трей', []],
  ['en', 'font', ['scale']],
  ['en', 'шрифт', ['scale']],
  ['en', 'оформление', []],
])('in %s "%s" finds %j', (lang, typed, hits) => {
  i18n.set(lang);
  expect(keys(typed)).toEqual(hits);
});

test('a row is found once its module is there', () => {
  expect(keys('отпечаток')).toEqual([]);
  QZ.securityPage = () => html``;
  expect(keys('отпечаток')).toEqual(['bio']);
});

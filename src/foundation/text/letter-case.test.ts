import { expect, test } from 'vitest';
import { normalizeForSearch, toLocalizedUpperCase, capitalizeFirstLetter, lowercaseFirstLetter } from './letter-case';

test('capital letters follow the rules of the language, and Georgian has none', () => {
  expect([
    toLocalizedUpperCase('panika', 'az'),
    toLocalizedUpperCase('panika', 'pl'),
    capitalizeFirstLetter('ispan', 'az'),
  ]).toEqual(['PANİKA', 'PANIKA', 'İspan']);
  expect([toLocalizedUpperCase('პანიკა', 'ka'), capitalizeFirstLetter('ესპანური', 'ka')]).toEqual([
    'პანიკა',
    'ესპანური',
  ]);
});

test('a label inside a sentence starts with a small letter, and its nouns keep their capitals', () => {
  expect([lowercaseFirstLetter('Eigener Zeitraum', 'de'), lowercaseFirstLetter('İllik', 'az')]).toEqual([
    'eigener Zeitraum',
    'illik',
  ]);
});

test.each([
  ['ixrac', 'İxrac'],
  ['qirmizi', 'Qırmızı'],
  ["o'zbek", 'Oʻzbekcha'],
  ["прив'яз", 'Прив’язати'],
  ['haslo, JEZYK', 'Hasło, język'],
  ['grosse munze', 'Große Münze'],
  ['ozbek', 'Oʻzbekcha'],
  ['deyer', 'Dəyər'],
  ['счет', 'Счёт'],
  ['украина', 'Україна'],
  ['ԱՐԵՎ', 'արև'],
  ['货币', '显示货币'],
])('searching for "%s" finds "%s"', (typed, text) => {
  expect(normalizeForSearch(text)).toContain(normalizeForSearch(typed));
});

test('a separate letter such as "й" isn’t treated as "и" with an accent', () => {
  expect(normalizeForSearch('Район')).not.toContain(normalizeForSearch('раио'));
});

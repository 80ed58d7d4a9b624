import { expect, test } from 'vitest';
import { normalizeForSearch, toLocalizedUpperCase, capitalizeFirstLetter, lowercaseFirstLetter } from './letter-case';

test('capitals follow the language, and Georgian has none', () => {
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

test('a label within a sentence begins small, and its nouns stay', () => {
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
])('"%s" finds "%s"', (typed, text) => {
  expect(normalizeForSearch(text)).toContain(normalizeForSearch(typed));
});

test('a letter that every keyboard has is no other one with a mark', () => {
  expect(normalizeForSearch('Район')).not.toContain(normalizeForSearch('раио'));
});

import { expect, test } from 'vitest';
import { forSearch, inCapitals, withCapital, withSmall } from './letter-case';

test('capitals follow the language, and Georgian has none', () => {
  expect([inCapitals('panika', 'az'), inCapitals('panika', 'pl'), withCapital('ispan', 'az')]).toEqual([
    'PANİKA',
    'PANIKA',
    'İspan',
  ]);
  expect([inCapitals('პანიკა', 'ka'), withCapital('ესპანური', 'ka')]).toEqual(['პანიკა', 'ესპანური']);
});

test('a label within a sentence begins small, and its nouns stay', () => {
  expect([withSmall('Eigener Zeitraum', 'de'), withSmall('İllik', 'az')]).toEqual(['eigener Zeitraum', 'illik']);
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
  expect(forSearch(text)).toContain(forSearch(typed));
});

test('a letter that every keyboard has is no other one with a mark', () => {
  expect(forSearch('Район')).not.toContain(forSearch('раио'));
});

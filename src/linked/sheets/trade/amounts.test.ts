import { expect, onTestFinished, test } from 'vitest';
import { i18n } from '../../../foundation/i18n';
import { convertQuantityToDecimalText, localizeDecimalText, parseAmountTextOrEmpty } from './amounts';

test.each([
  ['ru', '65 000,5', '65000.5'],
  ['ru', '65,000', '65.000'],
  ['de', '109500,5', '109500.5'],
  ...['109.500', '1.234'].flatMap((typed) => ['de', 'ru'].map((lang) => [lang, typed, ''])),
  ['ru', '0.123456789012345678', '0.123456789012345678'],
  ['en', '1,5', '1.5'],
  ['en', '0,001', '0.001'],
  ['en', '65,000', ''],
  ['en', '109,485.89', '109485.89'],
  ...['', '0,00', '-1', '1e3', '.5', '1'.repeat(16)].map((typed) => ['ru', typed, '']),
])('in the language "%s", the typed amount "%s" is sent as "%s"', (lang = '', typed = '', sent) => {
  i18n.set(lang);
  onTestFinished(() => void i18n.set('ru'));
  expect(parseAmountTextOrEmpty(typed)).toBe(sent);
});

test.each([
  [0.123456789, '0.12345678'],
  [0.7 - 0.4, '0.3'],
  [4e-8, '0.00000004'],
  [1200, '1200'],
  [987_654_321.999_99, '987654321.9999'],
  [2e13, '20000000000000'],
  [-1e-12, '0'],
])('the whole holding of %s is sent as "%s", never more than is held', (held, text) =>
  expect(convertQuantityToDecimalText(held)).toBe(text),
);

test('the numbers of an open order are shown in the format of the user’s language', () => {
  onTestFinished(() => void i18n.set('ru'));
  const shown = ['de', 'en'].map((lang) => {
    i18n.set(lang);
    return ['1.234', '109500.500', '2.000', '30'].map(localizeDecimalText);
  });
  expect(shown).toEqual([
    ['1,234', '109500,5', '2', '30'],
    ['1.234', '109500.5', '2', '30'],
  ]);
});

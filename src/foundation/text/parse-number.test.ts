import { assert, constantFrom, double, integer, oneof, property, string, tuple } from 'fast-check';
import { afterEach, expect, test } from 'vitest';
import { i18n } from '../i18n';
import { LANGUAGE_NAMES } from './languages';
import { SIGNS_BY_CURRENCY, formatMoney } from './money';
import { formatNumber, toFixedWithoutExponent } from './numbers';
import {
  getAmbiguousCurrencyAmountReadings,
  getAmbiguousReadings,
  isAmountWithCurrency,
  parseTypedNumber,
  formatParsedAmbiguousNumber,
  stripCurrencySign,
  localizeDecimalMark,
} from './parse-number';

afterEach(() => i18n.set('ru'));

/**
 * The same text can be a different number in each language: Russian separates thousands with spaces, German with points
 * and English with commas.
 */
test.each<[text: string, russian: number, german: number, english: number]>([
  ['1\u00a0234,5', 1234.5, 1234.5, 1234.5],
  ['1\u202f234', 1234, 1234, 1234],
  ['\u202a1234,5\u202c\u200b', 1234.5, 1234.5, 1234.5],
  ["1'234’567.5", 1_234_567.5, 1_234_567.5, 1_234_567.5],
  ['1.500', 1.5, 1500, 1.5],
  ['120.000', 120, 120_000, 120],
  ['1,500', 1.5, 1.5, 1500],
  ['-12,345', -12.345, -12.345, -12_345],
  ['1234.500', 1234.5, 1234.5, 1234.5],
  ['0.500', 0.5, 0.5, 0.5],
  ['0,005', 0.005, 0.005, 0.005],
  ['1.5', 1.5, 1.5, 1.5],
  ['1,5', 1.5, 1.5, 1.5],
  ['1,234.5', 1234.5, 1234.5, 1234.5],
  ['1.234,5', 1234.5, 1234.5, 1234.5],
  ['−1.000,00', -1000, -1000, -1000],
  ['1,234,567', 1_234_567, 1_234_567, 1_234_567],
  ['1.234.567,891', 1_234_567.891, 1_234_567.891, 1_234_567.891],
  ['12,34,567.8', 1_234_567.8, 1_234_567.8, 1_234_567.8],
  ['1e3', 1000, 1000, 1000],
  ['.5', 0.5, 0.5, 0.5],
  ...['', '-', '.', 'abc', '0x10', '1e999', '1,23.4', '1.2.3', '1,234.5,6', '1.500 000', "1.500'000", '28.12.2026'].map(
    (text): [string, number, number, number] => [text, NaN, NaN, NaN],
  ),
])('parsing "%s" in Russian, German and English', (text, russian, german, english) => {
  const read = ['ru', 'de', 'en'].map((lang) => {
    i18n.set(lang);
    return parseTypedNumber(text);
  });
  expect(read).toEqual([russian, german, english]);
});

test.each(LANGUAGE_NAMES.map(([lang]) => lang))(
  'a number that the app writes in "%s" is parsed as the same number',
  (lang) => {
    i18n.set(lang);
    // Three decimals can be mistaken for a group of thousands.
    const thousandths = integer({ min: -2e6, max: 2e6 }).map((count) => [count / 1000, 3] as const);
    const others = tuple(double({ min: -1e12, max: 1e12, noNaN: true }), integer({ min: 0, max: 8 }));
    assert(
      property(oneof(thousandths, others), ([value, decimals]) => {
        const digits = toFixedWithoutExponent(value, decimals);
        const field = localizeDecimalMark(digits);
        // The last two texts are formatted as on the app's pages, from which users copy numbers.
        const texts = [field, formatNumber(value, decimals), formatNumber(value, decimals, { trim: true })];
        expect(texts.filter((text) => parseTypedNumber(text) !== Number(digits))).toEqual([]);
        expect(getAmbiguousReadings(field)).toBeNull();
      }),
    );
  },
);

test('for a number that can be read in two ways, the app shows how it was understood', () => {
  const told = ['ru', 'de', 'en'].map((lang) => {
    i18n.set(lang);
    return ['1.500', '1,500', '1.234', '-65,000', '0.500', '1500', '1.234,5'].map((text) =>
      formatParsedAmbiguousNumber(text).replaceAll('\u00a0', ' '),
    );
  });
  expect(told).toEqual([
    ['= 1,50', '= 1,50', '= 1,2340', '= −65,00', '', '', ''],
    ['= 1 500,00', '= 1,50', '= 1 234,00', '= −65,00', '', '', ''],
    ['= 1.50', '= 1,500.00', '= 1.2340', '= −65,000.00', '', '', ''],
  ]);
});

test.each<[text: string, money: string, amount: number]>([
  ['20 000,00 zł', 'PLN', 20_000],
  ['20\u202f000,00\u00a0zł', 'PLN', 20_000],
  ['PLN 20 000', 'PLN', 20_000],
  ['\u2066$5.50\u2069', '$', 5.5],
  ['−$5.50', '$', -5.5],
  ['$−2,50', '$', -2.5],
  ['100USDT', '$', 100],
  ['$100', 'USDT', 100],
  ['$1,23', '$', 1.23],
  ['$0,125', '$', 0.125],
  ['₿1.500', 'BTC', 1.5],
  ['12.00 UZS', 'UZS', 12],
  ['12,00 сўм', 'UZS', 12],
  ['1,00,000 ₹', 'INR', 100_000],
  ['US$5', '$', 5],
  ['5 руб.', 'RUB', 5],
  ['100 USD', 'USDT', 100],
  ['20 000,00 soʻm', 'UZS', 20_000],
  ["20 000 so'm", 'UZS', 20_000],
  ['5 грн', 'UAH', 5],
  // None of these texts is accepted as an amount in dollars.
  ...['5 €', 'C$5', '5 C$', '5 USDC', '5 apples', '20k $', '$5$', '$', '5 $ 6', '5 usd', '1.500 000 $'].map(
    (text): [string, string, number] => [text, '$', NaN],
  ),
  ['5 zł', '$', NaN],
  ['5 $', '', NaN],
  ['5 %', '%', NaN],
  ['5 ETH', 'ETH', NaN],
])('parsing "%s" in a field for %s', (text, money, amount) => {
  expect(parseTypedNumber(stripCurrencySign(text, money))).toBe(amount);
});

test('an amount with another language’s thousands separator offers both readings, and is never parsed as a fraction', () => {
  const read = ['ru', 'de', 'en'].map((lang) => {
    i18n.set(lang);
    return ['$68,400', '68,400 $', '−$2.345'].map(
      (text) =>
        getAmbiguousCurrencyAmountReadings(text, '$')?.join(' / ') ?? parseTypedNumber(stripCurrencySign(text, '$')),
    );
  });
  expect(read).toEqual([
    ['68400 / 68,4', '68400 / 68,4', '2345 / 2,345'],
    ['68400 / 68,4', '68400 / 68,4', -2345],
    [68_400, 68_400, -2.345],
  ]);
  i18n.set('ru');
  expect(parseTypedNumber(stripCurrencySign('$68,400', '$'))).toBeNaN();
});

test('a field parses every amount that the app writes in its currency, and leaves plain numbers unchanged', () => {
  const money = constantFrom(...Object.keys(SIGNS_BY_CURRENCY));
  const lang = constantFrom(...LANGUAGE_NAMES.map(([code]) => code));
  assert(
    property(money, lang, integer({ min: -1e9, max: 1e9 }), (code, language, cents) => {
      i18n.set(language);
      expect(parseTypedNumber(stripCurrencySign(formatMoney(cents / 100, code, { dec: 2 }), code))).toBe(cents / 100);
    }),
  );
  const plain = string({ unit: constantFrom(...'0123456789.,- e+−\u00a0’'), maxLength: 9 });
  assert(property(plain, money, (text, code) => stripCurrencySign(text, code) === text));
});

test('an amount with a currency is distinguished from other texts', () => {
  const told = ['5 €', 'PLN 20', '−$5', '5', 'five', '', '5 apples', '€'].map(isAmountWithCurrency);
  expect(told).toEqual([true, true, true, false, false, false, false, false]);
});

// @vitest-environment happy-dom
import { afterEach, describe, expect, test } from 'vitest';
import { i18n } from '../../foundation/i18n';
import { readExactNumberOrNaN, readTypedNumberOrNaN, writeNumberToInput } from './form-fields';
import {
  getCalculatedAmountField,
  fillInCalculatedAmount,
  type TradeAmountField,
  type LastTypedFields,
  getLastTypedFieldsAfterChange,
  type TradeAmounts,
} from '../draft/trade-amounts';
import { formatNumberForInput, formatPriceForInput } from './number-format';

afterEach(() => i18n.set('ru'));

test.each<[text: string, value: number | null, decimals?: number]>([
  ['61563,3', 61563.3],
  ['0,3', 0.1 + 0.2],
  ['0,33333333', 1 / 3],
  ['12,35', 12.3456789, 2],
  ['0', 0.000012345, 2],
  ['0', -0.001, 2],
  ['3', 2.5, 0],
  ['100', 100, 0],
  ['-2,5', -2.5],
  ['', null],
  ['', NaN],
])('a number is written to an input as "%s"', (text, value, decimals) => {
  expect(formatNumberForInput(value, decimals)).toBe(text);
});

test('prices are written with as many decimals as they need and the language’s decimal separator', () => {
  expect([61563.30000000001, 12.3456789, 0.000012345, 0.0000000037512].map(formatPriceForInput)).toEqual([
    '61563,3',
    '12,3457',
    '0,00001234',
    '0,000000003751',
  ]);
  i18n.set('en');
  expect(formatPriceForInput(61563.3)).toBe('61563.3');
});

test('an input keeps the exact number behind its rounded text until the user types', () => {
  const field = document.createElement('input');
  writeNumberToInput(field, 1 / 3, formatPriceForInput);
  expect([field.value, readExactNumberOrNaN(field)]).toEqual(['0,33333333', 1 / 3]);
  field.value = '0,34';
  expect(readTypedNumberOrNaN(field)).toBe(0.34);
  field.value = '0,340';
  writeNumberToInput(field, 0.34, formatPriceForInput);
  expect(field.value).toBe('0,340');
  field.value = '1,2,3';
  expect(readTypedNumberOrNaN(field)).toBeNaN();
  field.value = ' ';
  expect(readTypedNumberOrNaN(field)).toBeNull();
});

test.each(['ru', 'en'] as const)('a thousands separator is never read as a decimal separator (%s)', (lang) => {
  i18n.set(lang);
  const field = document.createElement('input');
  const typed = ['1.234,5', '1,234.5', '1.234.567,89', '−1.000,00', '0.005', '1.234'].map((text) => {
    field.value = text;
    return readTypedNumberOrNaN(field);
  });
  expect(typed).toEqual([1234.5, 1234.5, 1_234_567.89, -1000, 0.005, 1.234]);
});

/**
 * Enters values into the form's fields one after another. Returns the three amounts, and which of them the form
 * calculates (`is auto`).
 */
function type(...steps: [field: TradeAmountField, value: number | null][]): TradeAmounts {
  let order: LastTypedFields = ['price'];
  const trio: TradeAmounts = { price: 10 };
  for (const [field, value] of steps) {
    trio[field] = value;
    const { order: now, gone } = getLastTypedFieldsAfterChange(order, field, value);
    order = now;
    if (gone) trio[gone] = null;
  }
  return { ...fillInCalculatedAmount(order, trio), [`${getCalculatedAmountField(order)} is auto`]: true };
}

describe('quantity × price = sum', () => {
  test.each<[steps: [TradeAmountField, number | null][], trio: object]>([
    [[['qty', 4]], { qty: 4, price: 10, sum: 40, 'sum is auto': true }],
    [
      [
        ['qty', 4],
        ['sum', 50],
      ],
      { qty: 4, price: 12.5, sum: 50, 'price is auto': true },
    ],
    [
      [
        ['qty', 4],
        ['sum', 50],
        ['price', 5],
      ],
      { qty: 10, price: 5, sum: 50, 'qty is auto': true },
    ],
    [[['sum', 50]], { qty: 5, price: 10, sum: 50, 'qty is auto': true }],
    [
      [
        ['qty', 4],
        ['qty', null],
      ],
      { qty: null, price: 10, sum: null, 'sum is auto': true },
    ],
    [
      [
        ['qty', 4],
        ['price', null],
        ['sum', 8],
      ],
      { qty: 4, price: 2, sum: 8, 'price is auto': true },
    ],
    [
      [
        ['qty', 4],
        ['price', 0],
      ],
      { qty: 4, price: 0, sum: null, 'sum is auto': true },
    ],
  ])('the third amount is calculated after typing %j', (steps, trio) => {
    expect(type(...steps)).toEqual(trio);
  });
});

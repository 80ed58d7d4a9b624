import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { i18n } from '../i18n';
import { formatCompactAmount, getCurrencySign, formatMoney, formatUsd } from './money';
import {
  formatPrice,
  formatShortPrice,
  formatQuantity,
  formatShortQuantity,
  formatNumber,
  formatPercent,
} from './numbers';

/** Replaces no-break spaces by ordinary ones, so that a failing test can be read. */
const plain = (text: string): string => text.replaceAll('\u00a0', ' ');

afterEach(() => i18n.set('ru'));

describe('numbers and amounts in Russian', () => {
  test.each([
    [formatNumber(1234567.891), '1 234 567,89'],
    [formatNumber(999.5, 0), '1 000'],
    [formatNumber(0.125), '0,13'],
    [formatNumber(1.005), '1,00'],
    [formatNumber(-0.004), '0,00'],
    [formatNumber(-0.005), '−0,01'],
    [formatNumber(0, 2, { sign: true }), '0,00'],
    [formatNumber(5, 2, { sign: true }), '+5,00'],
    [formatNumber(1.5, 4, { trim: true }), '1,5'],
    [formatNumber(100, 2, { trim: true }), '100'],
    [formatNumber(1200, 0, { trim: true }), '1 200'],
    [formatNumber(NaN), '—'],
    [formatNumber(1e21, 2), '1 000 000 000 000 000 000 000'],
    [formatPrice(0.5), '0,5000'],
    [formatPrice(0.005), '0,00500000'],
    [formatPrice(1), '1,00'],
    [formatShortPrice(1234.5), '1 235'],
    [formatQuantity(0), '0'],
    [formatQuantity(1234.5), '1 234,5'],
    [formatShortQuantity(0.012345), '0,01235'],
    [formatShortQuantity(0.5), '0,5'],
    [formatShortQuantity(null), '—'],
    [formatPercent(0.0123), '+1,23%'],
    [formatPercent(-0.05, 1), '−5,0%'],
    [formatPercent(0.0123, 2, false), '1,23%'],
    [formatPercent(0), '0,00%'],
    [formatPercent(null), '—'],
    [formatUsd(82050.1), '82 050,10 $'],
    [formatUsd(null), '— $'],
    [formatMoney(150000, 'RUB'), '150 000 ₽'],
    [formatMoney(99999.5, 'RUB'), '99 999,50 ₽'],
    [formatMoney(0.5, 'BTC'), '0,500000 ₿'],
    [formatMoney(null), '—'],
    [formatCompactAmount(999_999), '1 000,0K'],
    [formatCompactAmount(12345), '12,3K'],
    [formatCompactAmount(150), '150'],
    [formatCompactAmount(1.23e6, 'RUB'), '1,23M ₽'],
    [getCurrencySign('UZS'), 'сўм'],
    [getCurrencySign('constructor'), 'constructor'],
  ])('%s', (text, expected) => expect(plain(text)).toBe(expected));
});

describe('numbers and amounts in English', () => {
  beforeEach(() => i18n.set('en'));
  test.each([
    [() => formatNumber(1234567.891), '1,234,567.89'],
    [() => formatUsd(-5.2), '−$5.20'],
    [() => formatUsd(null), '— $'],
    [() => formatMoney(-1234.5), '−$1,234.50'],
    [() => formatMoney(12, 'EUR', { sign: true }), '+€12.00'],
    [() => formatMoney(10, 'RUB'), '10.00 ₽'],
    [() => formatMoney(12, 'UZS'), '12.00 UZS'],
    [() => formatCompactAmount(-2.5e6, 'USD'), '$−2.50M'],
  ])('%s', (text, expected) => expect(plain(text())).toBe(expected));
});

test('"B" doesn’t stand for a thousand million in languages where a billion is a million million', () => {
  const written = ['pt', 'de', 'ru'].map((lang) => {
    i18n.set(lang);
    return formatCompactAmount(2.5e9);
  });
  expect(written).toEqual(['2,50mM', '2,50Mrd', '2,50B']);
});

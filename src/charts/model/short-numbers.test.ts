import { expect, it } from 'vitest';
import { formatCompactNumber, formatWithAdaptiveDecimals, roundPrice } from './short-numbers';

it('large amounts are shortened, values get decimals by their size, and prices are rounded for an input field', () => {
  expect([999, 120, 1000, 1500, 5_600_000, 2e9, 0.5].map(formatCompactNumber)).toEqual([
    '999',
    '120',
    '1K',
    '1,5K',
    '5,6M',
    '2B',
    '0,5',
  ]);
  expect([0, -12.345_6, 1.5, 0.002, 1e-8].map(formatWithAdaptiveDecimals)).toEqual([
    '0',
    '−12,35',
    '1,500',
    '0,00200',
    '0,00000001000',
  ]);
  expect([61_563.300_000_000_01, 0.000_123_456_789, 'x'].map(roundPrice)).toEqual([61_563.3, 0.000_123_46, 0]);
});

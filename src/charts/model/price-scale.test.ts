import '../../lang/en';
import { afterEach, describe, expect, it } from 'vitest';
import { i18n } from '../../foundation/i18n';
import { formatAxisLabel, chooseRoundStep, formatChartPrice } from './price-scale';

afterEach(() => i18n.set('ru'));

it.each([
  [10, 5, 2],
  [12, 5, 2.5],
  [0.013, 4, 0.005],
  [3000, 8, 500],
  [0, 5, 1],
  [-3, 5, 1],
  [NaN, 5, 1],
  [7, 0, 10],
])('a range of %f in %i parts has steps of %f', (range, count, step) =>
  expect(chooseRoundStep(range, count)).toBeCloseTo(step, 12),
);

describe('a label', () => {
  it.each([
    [150_000, 10_000, 'abs', '150K'],
    [150_500, 500, 'abs', '150,5K'],
    [2_500_000, 500_000, 'abs', '2,5M'],
    [-2_540_000, 20_000, 'abs', '−2,54M'],
    [0, 100_000, 'abs', '0'],
    [0, 2_000_000, 'abs', '0'],
    [99_000, 1000, 'abs', '99 000'],
    [0.125, 0.025, 'abs', '0,125'],
    [2.5, 2.5, 'abs', '2,5'],
    [152_500, 2500, 'abs', '152,5K'],
    [1_002_000, 2000, 'abs', '1,002M'],
    [1.02e-8, 1e-10, 'abs', '0,0000000102'],
    [0.0000123, 0.000001, 'abs', '0,000012'],
    [0.12, 0.05, 'pct', '12%'],
    [0.0125, 0.0025, 'pct', '1,25%'],
  ] as const)('of %f in steps of %f (%s) is %s', (value, step, mode, text) => {
    expect(formatAxisLabel(value, step, mode).replaceAll('\u00a0', ' ')).toBe(text);
  });

  it('of a price has as many decimals as the price that it is shown with', () => {
    expect([formatChartPrice(61_563.3), formatChartPrice(0.5, 61_563.3), formatChartPrice(0.000123)]).toEqual([
      '61\u00a0563,30',
      '0,50',
      '0,00012300',
    ]);
    i18n.set('en');
    expect([formatChartPrice(61_563.3), formatAxisLabel(2_500_000, 500_000, 'abs')]).toEqual(['61,563.30', '2.5M']);
  });
});

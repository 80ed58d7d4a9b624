import { describe, expect, it } from 'vitest';
import { renderDonutChart } from './donut';
import { computeSparklinePoints } from './sparkline';

describe('a sparkline', () => {
  it('skips missing values and keeps the index of the value at each point', () => {
    expect(computeSparklinePoints([5, null, NaN, 7], 80, 28)).toEqual({
      pts: [
        [1, 26],
        [79, 2],
      ],
      idx: [0, 3],
    });
    expect([computeSparklinePoints([5, null], 80, 28), computeSparklinePoints([], 80, 28)]).toEqual([null, null]);
  });

  it.each([
    ['equal', [3, 3]],
    ['equal but for the crumbs of fractions', [0.1 + 0.2, 0.3]],
    ['zero', [0, 0]],
  ])('of %s values is a line through the middle', (_, values) => {
    expect(computeSparklinePoints(values, 80, 28)?.pts.map(([, y]) => Math.round(y * 1e6) / 1e6)).toEqual([14, 14]);
  });

  it('shows the price changes of a very cheap coin', () => {
    expect(computeSparklinePoints([1.2e-9, 1.3e-9], 80, 28)?.pts.map(([, y]) => y)).toEqual([26, 2]);
  });
});

function part(value: number, name = 'a'): Parameters<typeof renderDonutChart>[0][number] {
  return { value, name, color: '#000' };
}

function dashes(...values: number[]): string[][] {
  const markup = String(
    renderDonutChart(
      values.map((value) => part(value)),
      100,
      10,
    ),
  );
  return [...markup.matchAll(/dasharray="([\d.]+) ([\d.]+)" stroke-dashoffset="([-\d.]+)"/g)].map(
    ([, ...numbers]) => numbers,
  );
}

describe('a donut', () => {
  it('is divided in proportion, with gaps between its parts', () => {
    expect(dashes(3, 0, -5, 1)).toEqual([
      ['209.56', '73.19', '0.00'],
      ['68.19', '214.56', '-212.06'],
    ]);
  });

  it('has no gap for a single part, a minimum length for tiny parts, and only a background circle without parts', () => {
    expect(dashes(7)).toEqual([['282.74', '0.00', '0.00']]);
    expect(dashes(1e9, 1)[1]?.[0]).toBe('0.50');
    expect(dashes(0)).toEqual([]);
    expect(String(renderDonutChart([], 100, 10)).match(/<circle/g)).toHaveLength(1);
  });

  it('escapes names, keys and colours, and leaves room for a part that grows', () => {
    const markup = String(renderDonutChart([{ ...part(1, '"><b>'), key: 'c:"', color: '#"x' }], 100, 10, 2.5, 4));
    expect(markup).toContain('data-name="&quot;&gt;&lt;b&gt;" data-key="c:&quot;"');
    expect(markup).toContain('stroke=""');
    expect(markup).toContain('--donut-hover:14px');
    expect(markup).toContain('r="43"');
  });
});

/** Calculates the return, maximum drawdown, volatility and Sharpe ratio of an investment from its values over time. */
import { sum } from '../../foundation/lists';
import { DAY } from '../../foundation/time/durations';
import type { ValueHistory } from './types';

const YEAR_MS = 365 * DAY;

/** The performance of an investment. Returns, drawdown and volatility are fractions: 0.1 means 10%. */
export interface PerformanceStats {
  ret: number;
  /** The average return per year, or null if the period is shorter than a week. */
  cagr: number | null;
  /** The maximum drawdown, which is 0 or negative. */
  maxDd: number;
  vol: number;
  sharpe: number;
  years: number;
}

/** Computes the performance of a series of values, or returns null if it has fewer than two. */
export function calculatePerformance(series: ValueHistory): PerformanceStats | null {
  const [first, ...later] = series;
  if (!first || later.length === 0) return null;
  const returns: number[] = [];
  const intervals: number[] = [];
  let time = first[0];
  let value = first[1];
  let peak = value;
  let maxDd = 0;
  for (const [t, v] of later) {
    returns.push(v / value - 1);
    intervals.push(t - time);
    [time, value] = [t, v];
    peak = Math.max(peak, v);
    maxDd = Math.min(maxDd, v / peak - 1);
  }

  const mean = sum(returns) / returns.length;
  const deviation = Math.sqrt(sum(returns, (value) => (value - mean) ** 2) / Math.max(1, returns.length - 1));
  const step = intervals.toSorted((a, b) => a - b)[intervals.length >> 1] || DAY;
  const yearFactor = Math.sqrt(YEAR_MS / step);
  const years = Math.max(step, time - first[0]) / YEAR_MS;
  const growth = value / first[1];
  return {
    ret: growth - 1,
    cagr: years >= 1 / 52 ? growth ** (1 / years) - 1 : null,
    maxDd,
    vol: deviation * yearFactor,
    sharpe: deviation > 0 ? (mean / deviation) * yearFactor : 0,
    years,
  };
}

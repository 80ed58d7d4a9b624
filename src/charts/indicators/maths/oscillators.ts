/** Calculates the RSI, the MACD, the average true range (ATR) and the stochastic oscillator. */
import type { Candle } from '../../model/types';
import { addExponentialMovingAverage, addSimpleMovingAverageWithGaps, addWilderAverage } from './averages';
import type { ValueColumn, InputValues, ComputedColumnTable } from './formula-table';

/**
 * The relative strength index from 0 to 100. It is 50 as long as the price hasn't moved at all since the first candle.
 */
export function addRelativeStrengthIndex(table: ComputedColumnTable, values: InputValues, period: number): ValueColumn {
  const moves = (direction: 1 | -1): ValueColumn =>
    table.addColumn((row) => {
      const now = values[row];
      const before = values[row - 1];
      return now == null || before == null ? null : Math.max(0, direction * (now - before));
    });
  return table.addCombinedColumn(
    addWilderAverage(table, moves(1), period),
    addWilderAverage(table, moves(-1), period),
    (gain, loss) => {
      if (loss === 0) return gain === 0 ? 50 : 100;
      return 100 - 100 / (1 + gain / loss);
    },
  );
}

export interface Macd {
  macd: ValueColumn;
  signal: ValueColumn;
  hist: ValueColumn;
}

export function addMacd(
  table: ComputedColumnTable,
  values: InputValues,
  fast: number,
  slow: number,
  signalPeriod: number,
): Macd {
  const line = table.addCombinedColumn(
    addExponentialMovingAverage(table, values, fast),
    addExponentialMovingAverage(table, values, slow),
    (a, b) => a - b,
  );
  const signal = addExponentialMovingAverage(table, line, signalPeriod);
  return { macd: line, signal, hist: table.addCombinedColumn(line, signal, (a, b) => a - b) };
}

/**
 * The average true range: how far the price usually moves within a candle, including the gap from the candle before.
 */
export function addAverageTrueRange(
  table: ComputedColumnTable,
  candles: readonly Candle[],
  period: number,
): ValueColumn {
  const trueRange = table.addColumn((row) => {
    const candle = candles[row];
    if (!candle) return null;
    const previousClose = candles[row - 1]?.c ?? candle.l;
    return Math.max(candle.h - candle.l, Math.abs(candle.h - previousClose), Math.abs(candle.l - previousClose));
  });
  return addWilderAverage(table, trueRange, period);
}

export interface Stochastic {
  k: ValueColumn;
  d: ValueColumn;
}

/** The stochastic oscillator. The %K line isn't smoothed; %D is its moving average. */
export function addStochasticOscillator(
  table: ComputedColumnTable,
  candles: readonly Candle[],
  period: number,
  smoothingPeriod: number,
): Stochastic {
  const k = table.addColumn((row) => {
    const candle = candles[row];
    if (!candle || row < period - 1) return null;
    let { h: hi, l: lo } = candle;
    for (let i = row - period + 1; i < row; i++) {
      hi = Math.max(hi, candles[i]?.h ?? hi);
      lo = Math.min(lo, candles[i]?.l ?? lo);
    }
    return hi === lo ? 50 : ((candle.c - lo) / (hi - lo)) * 100;
  });
  return { k, d: addSimpleMovingAverageWithGaps(table, k, smoothingPeriod) };
}

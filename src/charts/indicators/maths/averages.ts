/** Moving averages, Bollinger Bands, and the prices that they are computed from. */
import type { Candle } from '../../model/types';
import type { ValueColumn, InputValues, ColumnCalculator } from './column-calculator';

export function getTypicalPrice({ h, l, c }: Candle): number {
  return (h + l + c) / 3;
}

const SOURCES = new Map<string, (candle: Candle) => number>([
  ['open', ({ o }) => o],
  ['high', ({ h }) => h],
  ['low', ({ l }) => l],
  ['hl2', ({ h, l }) => (h + l) / 2],
  ['hlc3', getTypicalPrice],
  ['ohlc4', ({ o, h, l, c }) => (o + h + l + c) / 4],
]);

/** Adds a column with one price per candle, such as its close or its typical price. */
export function sourceOf(table: ColumnCalculator, candles: readonly Candle[], source = 'close'): ValueColumn {
  const priceOf = SOURCES.get(source) ?? (({ c }: Candle) => c);
  return table.column((row) => {
    const candle = candles[row];
    return candle ? priceOf(candle) : null;
  });
}

/** Adds a simple moving average of values without gaps, computed by a running sum. */
export function sma(table: ColumnCalculator, values: InputValues, n: number): ValueColumn {
  return table.columnWithState({ sum: 0, value: null as number | null }, (before, row) => {
    const sum = before.sum + (values[row] ?? 0) - (row >= n ? (values[row - n] ?? 0) : 0);
    return { sum, value: row >= n - 1 ? sum / n : null };
  });
}

/** Adds a simple moving average of values that may have gaps. It has no value while the window contains a gap. */
export function smaOf(table: ColumnCalculator, values: InputValues, n: number): ValueColumn {
  return table.column((row) => {
    if (row < n - 1) return null;
    let sum = 0;
    for (let i = row - n + 1; i <= row; i++) {
      const value = values[i];
      if (value == null) return null;
      sum += value;
    }
    return sum / n;
  });
}

/**
 * Adds an exponentially smoothed column. It starts with the mean of the first known values; gaps don't change the
 * average.
 */
function smoothed(table: ColumnCalculator, values: InputValues, n: number, weight: number): ValueColumn {
  return table.columnWithState({ seen: 0, level: 0, value: null as number | null }, (before, row) => {
    const value = values[row];
    if (value == null) return { ...before, value: null };
    const seen = before.seen + 1;
    if (seen < n) return { seen, level: before.level + value, value: null };
    const level = seen === n ? (before.level + value) / n : value * weight + before.level * (1 - weight);
    return { seen, level, value: level };
  });
}

export function ema(table: ColumnCalculator, values: InputValues, n: number): ValueColumn {
  return smoothed(table, values, n, 2 / (n + 1));
}

/** Wilder's moving average, which RSI and ATR use. It reacts more slowly than an EMA of the same period. */
export function wilderAverage(table: ColumnCalculator, values: InputValues, n: number): ValueColumn {
  return smoothed(table, values, n, 1 / n);
}

export interface BollingerBands {
  mid: ValueColumn;
  up: ValueColumn;
  dn: ValueColumn;
}

/**
 * Adds Bollinger Bands. The standard deviation is always taken around the simple average, even if the middle line is an
 * exponential one.
 */
export function bollinger(
  table: ColumnCalculator,
  values: InputValues,
  n: number,
  mult: number,
  maType = 'sma',
): BollingerBands {
  const mean = sma(table, values, n);
  const reach = table.column((row) => {
    const centre = mean[row];
    if (centre == null) return null;
    let squares = 0;
    for (let i = row - n + 1; i <= row; i++) squares += ((values[i] ?? centre) - centre) ** 2;
    return mult * Math.sqrt(squares / n);
  });
  const mid = maType === 'ema' ? ema(table, values, n) : mean;
  return { mid, up: table.combine(mid, reach, (a, b) => a + b), dn: table.combine(mid, reach, (a, b) => a - b) };
}

/** Moving averages, Bollinger Bands, and the prices that they are computed from. */
import type { Candle } from '../../model/types';
import type { ValueColumn, InputValues, ComputedColumnTable } from './formula-table';

export function getTypicalPrice({ h, l, c }: Candle): number {
  return (h + l + c) / 3;
}

const PRICE_SOURCES = new Map<string, (candle: Candle) => number>([
  ['open', ({ o }) => o],
  ['high', ({ h }) => h],
  ['low', ({ l }) => l],
  ['hl2', ({ h, l }) => (h + l) / 2],
  ['hlc3', getTypicalPrice],
  ['ohlc4', ({ o, h, l, c }) => (o + h + l + c) / 4],
]);

/** Adds a column with one price per candle, such as its close or its typical price. */
export function addPriceColumn(
  table: ComputedColumnTable,
  candles: readonly Candle[],
  priceType = 'close',
): ValueColumn {
  const priceOf = PRICE_SOURCES.get(priceType) ?? (({ c }: Candle) => c);
  return table.addColumn((row) => {
    const candle = candles[row];
    return candle ? priceOf(candle) : null;
  });
}

/**
 * Adds a simple moving average, computed by a running sum. The values must have no gaps; otherwise use
 * `addSimpleMovingAverageWithGaps`.
 */
export function addSimpleMovingAverage(table: ComputedColumnTable, values: InputValues, period: number): ValueColumn {
  return table.addColumnWithState({ sum: 0, value: null as number | null }, (before, row) => {
    const sum = before.sum + (values[row] ?? 0) - (row >= period ? (values[row - period] ?? 0) : 0);
    return { sum, value: row >= period - 1 ? sum / period : null };
  });
}

/**
 * Adds a simple moving average of values that can have gaps. The average has no value while its period contains a gap.
 */
export function addSimpleMovingAverageWithGaps(
  table: ComputedColumnTable,
  values: InputValues,
  period: number,
): ValueColumn {
  return table.addColumn((row) => {
    if (row < period - 1) return null;
    let sum = 0;
    for (let i = row - period + 1; i <= row; i++) {
      const value = values[i];
      if (value == null) return null;
      sum += value;
    }
    return sum / period;
  });
}

/**
 * Adds an exponentially smoothed column, which starts with the mean of the first `period` known values. Where a value
 * is missing, the column has none either, and the average continues unchanged after the gap.
 */
function addSmoothedColumn(
  table: ComputedColumnTable,
  values: InputValues,
  period: number,
  weight: number,
): ValueColumn {
  return table.addColumnWithState({ seen: 0, level: 0, value: null as number | null }, (before, row) => {
    const value = values[row];
    if (value == null) return { ...before, value: null };
    const count = before.seen + 1;
    if (count < period) return { seen: count, level: before.level + value, value: null };
    const average = count === period ? (before.level + value) / period : value * weight + before.level * (1 - weight);
    return { seen: count, level: average, value: average };
  });
}

export function addExponentialMovingAverage(
  table: ComputedColumnTable,
  values: InputValues,
  period: number,
): ValueColumn {
  return addSmoothedColumn(table, values, period, 2 / (period + 1));
}

/** Adds Wilder's moving average, which RSI and ATR use. It reacts more slowly than an EMA of the same period. */
export function addWilderAverage(table: ComputedColumnTable, values: InputValues, period: number): ValueColumn {
  return addSmoothedColumn(table, values, period, 1 / period);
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
export function addBollingerBands(
  table: ComputedColumnTable,
  values: InputValues,
  period: number,
  mult: number,
  maType = 'sma',
): BollingerBands {
  const mean = addSimpleMovingAverage(table, values, period);
  const deviation = table.addColumn((row) => {
    const centre = mean[row];
    if (centre == null) return null;
    let squares = 0;
    for (let i = row - period + 1; i <= row; i++) squares += ((values[i] ?? centre) - centre) ** 2;
    return mult * Math.sqrt(squares / period);
  });
  const mid = maType === 'ema' ? addExponentialMovingAverage(table, values, period) : mean;
  return {
    mid,
    up: table.addCombinedColumn(mid, deviation, (a, b) => a + b),
    dn: table.addCombinedColumn(mid, deviation, (a, b) => a - b),
  };
}

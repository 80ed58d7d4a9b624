/** The prices that a line is made from, their averages, and the bands around those. */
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

export function sourceOf(table: ColumnCalculator, candles: readonly Candle[], source = 'close'): ValueColumn {
  const priceOf = SOURCES.get(source) ?? (({ c }: Candle) => c);
  return table.column((row) => {
    const candle = candles[row];
    return candle ? priceOf(candle) : null;
  });
}

/** The simple average of values without gaps, by a running sum. */
export function sma(table: ColumnCalculator, values: InputValues, n: number): ValueColumn {
  return table.columnWithState({ sum: 0, value: null as number | null }, (before, row) => {
    const sum = before.sum + (values[row] ?? 0) - (row >= n ? (values[row - n] ?? 0) : 0);
    return { sum, value: row >= n - 1 ? sum / n : null };
  });
}

/** The simple average of values with gaps: a window that holds one has none. */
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

/** Begins as the mean of the first n known values; every later one enters with its weight. A gap leaves it as it is. */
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

/** The slower smoothing of RSI and ATR. */
export function wilderAverage(table: ColumnCalculator, values: InputValues, n: number): ValueColumn {
  return smoothed(table, values, n, 1 / n);
}

export interface BollingerBands {
  mid: ValueColumn;
  up: ValueColumn;
  dn: ValueColumn;
}

/** The deviation is the whole window's, and is taken around the simple average whichever stands in the middle. */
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

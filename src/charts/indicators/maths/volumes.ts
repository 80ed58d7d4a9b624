/** Indicators that are computed from the volume. An unknown volume is null and not 0. */
import { DAY } from '../../../foundation/time/durations';
import type { Candle } from '../../model/types';
import { addExponentialMovingAverage, addSimpleMovingAverageWithGaps, getTypicalPrice } from './averages';
import type { ValueColumn, ComputedColumnTable } from './formula-table';

export function getCandleVolume(candle: Candle | undefined): number | null {
  const v = candle?.v;
  return v != null && Number.isFinite(v) && v >= 0 ? v : null;
}

export interface VolumeColumns {
  volume: ValueColumn;
  avg: ValueColumn;
}

export function addVolumeColumns(
  table: ComputedColumnTable,
  candles: readonly Candle[],
  period: number,
  averageType = 'sma',
): VolumeColumns {
  const known = table.addColumn((row) => getCandleVolume(candles[row]));
  if (averageType !== 'ema') return { volume: known, avg: addSimpleMovingAverageWithGaps(table, known, period) };
  // The exponential average counts an unknown volume as 0, and isn't shown at that candle.
  const filled = table.addColumn((row) => known[row] ?? 0);
  return {
    volume: known,
    avg: table.addCombinedColumn(addExponentialMovingAverage(table, filled, period), known, (average) => average),
  };
}

/**
 * Calculates the on-balance volume (OBV), a running total. A candle's volume is added if the price closed higher than
 * in the previous candle, and subtracted if it closed lower. The values end at the first candle whose volume is
 * unknown.
 */
export function addOnBalanceVolume(table: ComputedColumnTable, candles: readonly Candle[]): ValueColumn {
  return table.addColumnWithState({ value: 0 as number | null }, ({ value }, row) => {
    const candle = candles[row];
    const traded = getCandleVolume(candle);
    if (!candle || value === null || traded === null) return { value: null };
    return { value: value + Math.sign(candle.c - (candles[row - 1]?.c ?? candle.c)) * traded };
  });
}

/**
 * The volume-weighted average price since midnight UTC. It is null for the whole day unless a candle begins at
 * midnight. From the first candle with an unknown volume on, it is null for the rest of the day.
 */
export function addVolumeWeightedAveragePrice(table: ComputedColumnTable, candles: readonly Candle[]): ValueColumn {
  const unknown = { day: NaN, complete: false, paid: 0, traded: 0, value: null as number | null };
  return table.addColumnWithState(unknown, (before, row) => {
    const candle = candles[row];
    if (!candle) return unknown;
    const day = Math.floor(candle.t / DAY);
    const session = day === before.day ? before : { ...unknown, complete: candle.t % DAY === 0 };
    const v = getCandleVolume(candle);
    if (!session.complete || v === null) return { ...unknown, day };
    const turnover = session.paid + getTypicalPrice(candle) * v;
    const traded = session.traded + v;
    return { day, complete: true, paid: turnover, traded, value: traded > 0 ? turnover / traded : null };
  });
}

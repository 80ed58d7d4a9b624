/** Creates an indicator's values from its id, its parameters and the candles. */
import type { Candle } from '../model/types';
import { bollinger, ema, sma, smaWithGaps, createPriceColumn } from './maths/averages';
import { liqHeat } from './maths/liquidation-levels';
import { atr, macd, rsi, stochastic } from './maths/oscillators';
import { type ValueColumn, ColumnCalculator } from './maths/column-calculator';
import { obv, volumeWithAverage, vwap } from './maths/volumes';
import { findStudyDefinition } from './catalogue';
import { studyParams } from './study-params';
import type { StudyValue, UpdatableStudyValue, StudyValueOf } from './types';

function createLineValue(main: ValueColumn): StudyValue {
  return { form: 'line', main };
}

/**
 * Each case adds the columns that it reads before the ones computed from them, because the table
 * evaluates a row's columns in the order in which they were added.
 */
function createColumns(id: string, table: ColumnCalculator, candles: readonly Candle[]): StudyValue | null {
  const { source, period, mult, maType, ma, maPeriod, fast, slow, signal, smooth } = studyParams(id);
  const prices = (): ValueColumn => createPriceColumn(table, candles, source);
  // For example, `sma20` and `sma200` both lead to 'SMA' and get their lengths from `period`,
  // while `obv` is matched by its id.
  switch (findStudyDefinition(id)?.family ?? id) {
    case 'SMA':
      return createLineValue(sma(table, prices(), period));
    case 'EMA':
      return createLineValue(ema(table, prices(), period));
    case 'ATR':
      return createLineValue(atr(table, candles, period));
    case 'obv':
      return createLineValue(obv(table, candles));
    case 'vwap':
      return createLineValue(vwap(table, candles));
    case 'Bollinger': {
      const bands = bollinger(table, prices(), period, mult, maType);
      // `main` and `mid` refer to the same array, so the middle line is computed once and both
      // names stay up to date.
      return { form: 'band', main: bands.mid, ...bands };
    }
    case 'RSI': {
      const main = rsi(table, prices(), period);
      // RSI has no values during its warm-up, so its simple average must be the variant that
      // accepts gaps. `ma` is null if the average is switched off.
      return { form: 'rsi', main, ma: ma ? (maType === 'ema' ? ema : smaWithGaps)(table, main, maPeriod) : null };
    }
    case 'MACD': {
      const lines = macd(table, prices(), fast, slow, signal);
      return { form: 'macd', main: lines.macd, ...lines };
    }
    case 'Stochastic': {
      const lines = stochastic(table, candles, period, smooth);
      return { form: 'stoch', main: lines.k, ...lines };
    }
    case 'volume': {
      const volumes = volumeWithAverage(table, candles, period, maType);
      return { form: 'volume', main: volumes.volume, ...volumes };
    }
    default:
      // Ids such as `bigtrades` and `liqmap` end here, because they have no case of their own.
      return null;
  }
}

function createHeatMapValue(candles: readonly Candle[]): UpdatableStudyValue {
  const params = studyParams('liqheat');
  // This object stays the same across updates and only its `heat` is replaced. Until the first
  // update it has no levels.
  const value: StudyValueOf<'heat'> = { form: 'heat', heat: { levels: [], n: 0 } };
  return { value, update: () => (value.heat = liqHeat(candles, params)) };
}

/**
 * Returns the values, which are empty until the first update. Returns null for indicators that aren't computed from
 * candles.
 */
export function createStudyValue(id: string, candles: readonly Candle[]): UpdatableStudyValue | null {
  // This check must come first, because `createColumns` has no case for the heat map and would
  // return null.
  if (id === 'liqheat') return createHeatMapValue(candles);
  // Each indicator needs its own table, which remembers how many rows are computed and whose
  // columns can carry state from row to row.
  const table = new ColumnCalculator();
  const value = createColumns(id, table, candles);
  return value && { value, update: () => table.updateRows(candles.length) };
}

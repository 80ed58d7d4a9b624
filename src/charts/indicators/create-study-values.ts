/** Connects each indicator that is computed from candles with its formula and its parameters. */
import type { Candle } from '../model/types';
import {
  addBollingerBands,
  addExponentialMovingAverage,
  addSimpleMovingAverage,
  addSimpleMovingAverageWithGaps,
  addPriceColumn,
} from './maths/averages';
import { estimateLiquidationLevels } from './maths/liquidation-levels';
import { addAverageTrueRange, addMacd, addRelativeStrengthIndex, addStochasticOscillator } from './maths/oscillators';
import { type ValueColumn, ComputedColumnTable } from './maths/formula-table';
import { addOnBalanceVolume, addVolumeColumns, addVolumeWeightedAveragePrice } from './maths/volumes';
import { findStudyDefinition } from './catalogue';
import { getStudyParams } from './study-params';
import type { StudyValues, UpdatableStudyValues, StudyValuesOf } from './types';

function createLineValues(main: ValueColumn): StudyValues {
  return { form: 'line', main };
}

/**
 * Only sets up the formulas: the returned arrays are empty and are filled in place by
 * `updateRows`. The formulas keep the parameters that were read here, so new settings need a new
 * table.
 */
function createColumns(id: string, table: ComputedColumnTable, candles: readonly Candle[]): StudyValues | null {
  const { source, period, mult, maType, ma, maPeriod, fast, slow, signal, smooth } = getStudyParams(id);
  // Each call adds another price column to the table, so a case calls this once, before it adds
  // the columns that read the prices.
  const prices = (): ValueColumn => addPriceColumn(table, candles, source);
  switch (findStudyDefinition(id)?.family ?? id) {
    case 'SMA':
      // With a period of 3 and prices 10, 11 and 12, rows 0 and 1 are null and row 2 is 33 / 3 =
      // 11.
      return createLineValues(addSimpleMovingAverage(table, prices(), period));
    case 'EMA':
      return createLineValues(addExponentialMovingAverage(table, prices(), period));
    case 'ATR':
      return createLineValues(addAverageTrueRange(table, candles, period));
    case 'obv':
      return createLineValues(addOnBalanceVolume(table, candles));
    case 'vwap':
      return createLineValues(addVolumeWeightedAveragePrice(table, candles));
    case 'Bollinger': {
      const bands = addBollingerBands(table, prices(), period, mult, maType);
      // The bands are null until the simple average exists. With a period of 20, the first values
      // are in row 19.
      return { form: 'band', main: bands.mid, ...bands };
    }
    case 'RSI': {
      const main = addRelativeStrengthIndex(table, prices(), period);
      // The running sum of `addSimpleMovingAverage` would count missing RSI values as 0. For null,
      // 60, 63 and a period of 3 it would give 41 in row 2, where the variant for gaps gives null.
      return {
        form: 'rsi',
        main,
        ma: ma
          ? (maType === 'ema' ? addExponentialMovingAverage : addSimpleMovingAverageWithGaps)(table, main, maPeriod)
          : null,
      };
    }
    case 'MACD': {
      const lines = addMacd(table, prices(), fast, slow, signal);
      return { form: 'macd', main: lines.macd, ...lines };
    }
    case 'Stochastic': {
      const lines = addStochasticOscillator(table, candles, period, smooth);
      return { form: 'stoch', main: lines.k, ...lines };
    }
    case 'volume': {
      const volumes = addVolumeColumns(table, candles, period, maType);
      return { form: 'volume', main: volumes.volume, ...volumes };
    }
    default:
      return null;
  }
}

function createHeatMapValues(candles: readonly Candle[]): UpdatableStudyValues {
  const params = getStudyParams('liqheat');
  const value: StudyValuesOf<'heat'> = { form: 'heat', heat: { levels: [], n: 0 } };
  // Nothing is kept between updates: the levels are estimated again from the candle array, unlike
  // in the table, which continues from its last row.
  return { value, update: () => (value.heat = estimateLiquidationLevels(candles, params)) };
}

/**
 * Returns the values of an indicator, which are empty until the first update. Returns null for indicators that aren't
 * computed from candles.
 */
export function createStudyValues(id: string, candles: readonly Candle[]): UpdatableStudyValues | null {
  if (id === 'liqheat') return createHeatMapValues(candles);
  const table = new ComputedColumnTable();
  const value = createColumns(id, table, candles);
  // The formulas keep a reference to `candles`, so new candles must be added to this same array.
  // If 500 rows are computed and one candle is added, rows 499 and 500 are computed.
  return value && { value, update: () => table.updateRows(candles.length) };
}

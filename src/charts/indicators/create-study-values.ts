/** Connects each indicator that is computed from candles with its formula and its parameters. */
import type { Candle } from '../model/types';
import { bollinger, ema, sma, addGapAwareSma, addPriceColumn } from './maths/averages';
import { liqHeat } from './maths/liquidation-levels';
import { atr, macd, rsi, stochastic } from './maths/oscillators';
import { type ValueColumn, ComputedColumnTable } from './maths/formula-table';
import { obv, addVolumeColumns, vwap } from './maths/volumes';
import { findStudyDefinition } from './catalogue';
import { studyParams } from './study-params';
import type { StudyValues, UpdatableStudyValues, StudyValuesOf } from './types';

function createLineValues(main: ValueColumn): StudyValues {
  return { form: 'line', main };
}

function createColumns(id: string, table: ComputedColumnTable, candles: readonly Candle[]): StudyValues | null {
  const { source, period, mult, maType, ma, maPeriod, fast, slow, signal, smooth } = studyParams(id);
  const prices = (): ValueColumn => addPriceColumn(table, candles, source);
  switch (findStudyDefinition(id)?.family ?? id) {
    case 'SMA':
      return createLineValues(sma(table, prices(), period));
    case 'EMA':
      return createLineValues(ema(table, prices(), period));
    case 'ATR':
      return createLineValues(atr(table, candles, period));
    case 'obv':
      return createLineValues(obv(table, candles));
    case 'vwap':
      return createLineValues(vwap(table, candles));
    case 'Bollinger': {
      const bands = bollinger(table, prices(), period, mult, maType);
      return { form: 'band', main: bands.mid, ...bands };
    }
    case 'RSI': {
      const main = rsi(table, prices(), period);
      return { form: 'rsi', main, ma: ma ? (maType === 'ema' ? ema : addGapAwareSma)(table, main, maPeriod) : null };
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
      const volumes = addVolumeColumns(table, candles, period, maType);
      return { form: 'volume', main: volumes.volume, ...volumes };
    }
    default:
      return null;
  }
}

function createHeatMapValues(candles: readonly Candle[]): UpdatableStudyValues {
  const params = studyParams('liqheat');
  const value: StudyValuesOf<'heat'> = { form: 'heat', heat: { levels: [], n: 0 } };
  return { value, update: () => (value.heat = liqHeat(candles, params)) };
}

/**
 * Returns the values of an indicator, which are empty until the first update. Returns null for indicators that aren't
 * computed from candles.
 */
export function createStudyValues(id: string, candles: readonly Candle[]): UpdatableStudyValues | null {
  if (id === 'liqheat') return createHeatMapValues(candles);
  const table = new ComputedColumnTable();
  const value = createColumns(id, table, candles);
  return value && { value, update: () => table.updateRows(candles.length) };
}

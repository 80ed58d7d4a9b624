/** Creates an indicator's values from its id, its parameters and the candles. */
import type { Candle } from '../model/types';
import { bollinger, ema, sma, smaOf, sourceOf } from './maths/averages';
import { liqHeat } from './maths/heat-levels';
import { atr, macd, rsi, stochastic } from './maths/oscillators';
import { type ValueColumn, ColumnCalculator } from './maths/column-calculator';
import { obv, volume, vwap } from './maths/volumes';
import { study } from './catalogue';
import { studyParams } from './study-params';
import type { StudyValue, TrackedValues, StudyValueOf } from './types';

function line(main: ValueColumn): StudyValue {
  return { form: 'line', main };
}

/**
 * Adds one indicator's columns to the calculator and returns them under the names that its form
 * uses. The parameters are read once, here, so changed settings only take effect through a new
 * call.
 */
function columnsOf(id: string, calculator: ColumnCalculator, candles: readonly Candle[]): StudyValue | null {
  const { source, period, mult, maType, ma, maPeriod, fast, slow, signal, smooth } = studyParams(id);
  // This is a function so that cases which work on whole candles, such as ATR, don't add a price
  // column that they never read.
  const prices = (): ValueColumn => sourceOf(calculator, candles, source);
  // Moving averages of different periods share one case through their family. `obv`, `vwap` and
  // `volume` have no family, so they are matched by id.
  switch (study(id)?.family ?? id) {
    case 'SMA':
      return line(sma(calculator, prices(), period));
    case 'EMA':
      return line(ema(calculator, prices(), period));
    case 'ATR':
      return line(atr(calculator, candles, period));
    case 'obv':
      return line(obv(calculator, candles));
    case 'vwap':
      return line(vwap(calculator, candles));
    case 'Bollinger': {
      const bands = bollinger(calculator, prices(), period, mult, maType);
      return { form: 'band', main: bands.mid, ...bands };
    }
    case 'RSI': {
      const main = rsi(calculator, prices(), period);
      return { form: 'rsi', main, ma: ma ? (maType === 'ema' ? ema : smaOf)(calculator, main, maPeriod) : null };
    }
    case 'MACD': {
      const lines = macd(calculator, prices(), fast, slow, signal);
      return { form: 'macd', main: lines.macd, ...lines };
    }
    case 'Stochastic': {
      const lines = stochastic(calculator, candles, period, smooth);
      return { form: 'stoch', main: lines.k, ...lines };
    }
    case 'volume': {
      const volumes = volume(calculator, candles, period, maType);
      return { form: 'volume', main: volumes.volume, ...volumes };
    }
    default:
      return null;
  }
}

function heatMap(candles: readonly Candle[]): TrackedValues {
  const params = studyParams('liqheat');
  const value: StudyValueOf<'heat'> = { form: 'heat', heat: { levels: [], n: 0 } };
  // Each update computes the heat map again and replaces `heat`, so readers must hold on to
  // `value` and not to an earlier `heat`.
  return { value, update: () => (value.heat = liqHeat(candles, params)) };
}

/**
 * Returns the values, which are empty until the first update. Returns null for indicators that aren't computed from
 * candles.
 */
export function compute(id: string, candles: readonly Candle[]): TrackedValues | null {
  if (id === 'liqheat') return heatMap(candles);
  const calculator = new ColumnCalculator();
  const value = columnsOf(id, calculator, candles);
  // `fill` begins with the last row that it computed before, because a live price can still change
  // it. After 100 candles, a call with 101 computes rows 99 and 100, and changes to older candles
  // aren't picked up.
  return value && { value, update: () => calculator.fill(candles.length) };
}

/** The indicator formulas for callers that have a complete list of candles or values and need the result once. */
import { bollinger, ema, sma, smaOf, sourceOf } from './averages';
import { liqHeat } from './heat-levels';
import { heatRgb } from './heat-picture';
import { atr, macd, rsi, stochastic } from './oscillators';
import { ColumnCalculator } from './column-calculator';
import { obv, volume, vwap } from './volumes';

function atOnce<List extends readonly unknown[], Rest extends unknown[], Result>(
  formula: (calculator: ColumnCalculator, list: List, ...rest: Rest) => Result,
): (list: List, ...rest: Rest) => Result {
  return (list, ...rest) => {
    const calculator = new ColumnCalculator();
    const result = formula(calculator, list, ...rest);
    calculator.fill(list.length);
    return result;
  };
}

export const formulas = {
  sourceOf: atOnce(sourceOf),
  sma: atOnce(sma),
  smaOf: atOnce(smaOf),
  ema: atOnce(ema),
  bollinger: atOnce(bollinger),
  rsi: atOnce(rsi),
  macd: atOnce(macd),
  atr: atOnce(atr),
  stochastic: atOnce(stochastic),
  volume: atOnce(volume),
  obv: atOnce(obv),
  vwap: atOnce(vwap),
  liqHeat,
  heatRgb,
};

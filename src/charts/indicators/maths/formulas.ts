/** The indicator formulas for callers that have a complete list of candles or values and need the result once. */
import { bollinger, ema, sma, smaWithGaps, createPriceColumn } from './averages';
import { liqHeat } from './liquidation-levels';
import { heatRgb } from './heat-map-pixels';
import { atr, macd, rsi, stochastic } from './oscillators';
import { ColumnCalculator } from './column-calculator';
import { obv, volumeWithAverage, vwap } from './volumes';

function computeForWholeList<List extends readonly unknown[], Rest extends unknown[], Result>(
  formula: (table: ColumnCalculator, list: List, ...rest: Rest) => Result,
): (list: List, ...rest: Rest) => Result {
  return (list, ...rest) => {
    const table = new ColumnCalculator();
    const result = formula(table, list, ...rest);
    table.updateRows(list.length);
    return result;
  };
}

export const studyFormulas = {
  sourceOf: computeForWholeList(createPriceColumn),
  sma: computeForWholeList(sma),
  smaOf: computeForWholeList(smaWithGaps),
  ema: computeForWholeList(ema),
  bollinger: computeForWholeList(bollinger),
  rsi: computeForWholeList(rsi),
  macd: computeForWholeList(macd),
  atr: computeForWholeList(atr),
  stochastic: computeForWholeList(stochastic),
  volume: computeForWholeList(volumeWithAverage),
  obv: computeForWholeList(obv),
  vwap: computeForWholeList(vwap),
  liqHeat,
  heatRgb,
};

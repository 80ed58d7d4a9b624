/** The indicator formulas for callers that have a complete list of candles or values and need the result once. */
import { bollinger, ema, sma, addGapAwareSma, addPriceColumn } from './averages';
import { liqHeat } from './liquidation-levels';
import { heatRgb } from './heat-map-pixels';
import { atr, macd, rsi, stochastic } from './oscillators';
import { ComputedColumnTable } from './formula-table';
import { obv, addVolumeColumns, vwap } from './volumes';

function computeForWholeList<List extends readonly unknown[], Rest extends unknown[], Result>(
  formula: (table: ComputedColumnTable, list: List, ...rest: Rest) => Result,
): (list: List, ...rest: Rest) => Result {
  return (list, ...rest) => {
    const table = new ComputedColumnTable();
    const result = formula(table, list, ...rest);
    table.updateRows(list.length);
    return result;
  };
}

export const studyFormulas = {
  sourceOf: computeForWholeList(addPriceColumn),
  sma: computeForWholeList(sma),
  smaOf: computeForWholeList(addGapAwareSma),
  ema: computeForWholeList(ema),
  bollinger: computeForWholeList(bollinger),
  rsi: computeForWholeList(rsi),
  macd: computeForWholeList(macd),
  atr: computeForWholeList(atr),
  stochastic: computeForWholeList(stochastic),
  volume: computeForWholeList(addVolumeColumns),
  obv: computeForWholeList(obv),
  vwap: computeForWholeList(vwap),
  liqHeat,
  heatRgb,
};

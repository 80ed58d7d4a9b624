/** The indicator formulas for callers that have a complete list of candles or values and need the result once. */
import {
  addBollingerBands,
  addExponentialMovingAverage,
  addSimpleMovingAverage,
  addSimpleMovingAverageWithGaps,
  addPriceColumn,
} from './averages';
import { estimateLiquidationLevels } from './liquidation-levels';
import { getHeatColor } from './heat-map-pixels';
import { addAverageTrueRange, addMacd, addRelativeStrengthIndex, addStochasticOscillator } from './oscillators';
import { ComputedColumnTable } from './formula-table';
import { addOnBalanceVolume, addVolumeColumns, addVolumeWeightedAveragePrice } from './volumes';

/**
 * Turns a formula that adds columns to a table into a function that takes the same arguments
 * without the table. The type parameters carry the list, the other arguments and the result over
 * unchanged.
 */
function computeForWholeList<List extends readonly unknown[], Rest extends unknown[], Result>(
  formula: (table: ComputedColumnTable, list: List, ...rest: Rest) => Result,
): (list: List, ...rest: Rest) => Result {
  return (list, ...rest) => {
    // Each call gets its own table, so no columns or running totals are shared between calls.
    const table = new ComputedColumnTable();
    const result = formula(table, list, ...rest);
    // The formula only sets up the calculations for each row. The columns in `result` are filled
    // here, so this must happen before the result is used.
    table.updateRows(list.length);
    return result;
  };
}

/**
 * The last two entries aren't wrapped because they calculate their results directly, without a
 * table.
 */
export const studyFormulas = {
  sourceOf: computeForWholeList(addPriceColumn),
  sma: computeForWholeList(addSimpleMovingAverage),
  smaOf: computeForWholeList(addSimpleMovingAverageWithGaps),
  ema: computeForWholeList(addExponentialMovingAverage),
  bollinger: computeForWholeList(addBollingerBands),
  rsi: computeForWholeList(addRelativeStrengthIndex),
  macd: computeForWholeList(addMacd),
  atr: computeForWholeList(addAverageTrueRange),
  stochastic: computeForWholeList(addStochasticOscillator),
  volume: computeForWholeList(addVolumeColumns),
  obv: computeForWholeList(addOnBalanceVolume),
  vwap: computeForWholeList(addVolumeWeightedAveragePrice),
  liqHeat: estimateLiquidationLevels,
  heatRgb: getHeatColor,
};

/** The module `QZ.chartTrade`: trading on a chart. The implementation is in `chart/`. */
import { findLastPointIndexUpTo } from '../charts/model/points';
import { AssetChart } from '../charts/widgets/asset/asset-chart';
import { QZ } from '../foundation/qz';
import { PAPER_TRADING_COLORS } from './account/texts';
import { createTradingExtension } from './chart/trading-extension';
import { addTradingToChart } from './chart/trade-layer';
import { getFillTooltip } from './chart/plot/trade-texts';
import { listOrderChoices } from './chart/plot/order-menu';

export const chartTradeModule = {
  attach: addTradingToChart,
  COLORS: PAPER_TRADING_COLORS,
  choices: listOrderChoices,
  barOf: findLastPointIndexUpTo,
  fillTitle: getFillTooltip,
};
QZ.chartTrade = chartTradeModule;

AssetChart.guests.push(createTradingExtension);

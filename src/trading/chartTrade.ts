/** The module `QZ.chartTrade`: trading on a chart. The implementation is in `chart/`. */
import { findLastPointIndexUpTo } from '../charts/model/points';
import { AssetChart } from '../charts/widgets/asset/asset-chart';
import { QZ } from '../foundation/qz';
import { COLORS } from './account/texts';
import { createTradingExtension } from './chart/trading-extension';
import { attach } from './chart/trade-layer';
import { fillTitle } from './chart/plot/trade-texts';
import { choices } from './chart/plot/order-menu';

export const chartTradeModule = { attach, COLORS, choices, barOf: findLastPointIndexUpTo, fillTitle };
QZ.chartTrade = chartTradeModule;

AssetChart.guests.push(createTradingExtension);

/**
 * Adds the chart widgets and their helper functions to `vc`, the object through which all screens share their display
 * functions.
 */
import { vc } from '../../app/vc';
import { AssetChart, openChartAlertSheet } from './asset/asset-chart';
import { openExchangeMenu } from './asset/exchange-menu';
import { ICON_MARKS, ICON_REPLAY, ICON_TRADE, renderChartTimeframeButtons } from './chart-controls';
import { openChartInFullscreen } from './fullscreen-chart';
import { findAssetOfInstrument, findAssetsOfInstrument, createAveragePriceGetter } from './annotations/find-assets';
import {
  createAlertLines,
  createLiquidationLines,
  openAlertTarget,
  highlightAlertPrice,
  highlightLiquidationPrice,
} from './annotations/reference-lines';
import {
  areTradeMarksShown,
  createPortfolioMarks,
  toggleTradeMarks,
  createTradeMarks,
} from './annotations/trade-marks';
import { PortfolioChart } from './portfolio-chart';
import { getPeriodBounds, VISIBLE_RANGES, getChartTimeframeLabel } from './timeframes';

export const chartWidgets = {
  PortfolioChart,
  AssetChart,
  get lastChart(): AssetChart | null {
    return AssetChart.last;
  },
  fullscreenChart: openChartInFullscreen,
  venueMenu: openExchangeMenu,
  chartAlert: openChartAlertSheet,
  tfLabel: getChartTimeframeLabel,
  tfButtons: renderChartTimeframeButtons,
  TF_VIEW: VISIBLE_RANGES,
  rangeMs: getPeriodBounds,
  ICON_MARKS,
  ICON_REPLAY,
  ICON_TRADE,
  assetForInst: findAssetOfInstrument,
  assetsForInst: findAssetsOfInstrument,
  avgForInst: createAveragePriceGetter,
  tradeMarks: createTradeMarks,
  portfolioMarks: createPortfolioMarks,
  marksOn: areTradeMarksShown,
  toggleMarks: toggleTradeMarks,
  alertLines: createAlertLines,
  liqLines: createLiquidationLines,
  setAlertFocus: highlightAlertPrice,
  setLiqFocus: highlightLiquidationPrice,
  openAlert: openAlertTarget,
};
Object.defineProperties(vc, Object.getOwnPropertyDescriptors(chartWidgets));

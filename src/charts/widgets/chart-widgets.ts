/**
 * Adds the chart widgets and their helper functions to `vc`, the object through which all screens share their display
 * functions.
 */
import { vc } from '../../app/vc';
import { AssetChart, chartAlert } from './asset/asset-chart';
import { venueMenu } from './asset/exchange-menu';
import { ICON_MARKS, ICON_REPLAY, ICON_TRADE, tfButtons } from './chart-controls';
import { fullscreenChart } from './fullscreen-chart';
import { assetForInst, assetsForInst, avgForInst } from './annotations/find-assets';
import { alertLines, liqLines, openAlert, setAlertFocus, setLiqFocus } from './annotations/reference-lines';
import { marksOn, portfolioMarks, toggleMarks, tradeMarks } from './annotations/trade-marks';
import { PortfolioChart } from './portfolio-chart';
import { rangeMs, TF_VIEW, tfLabel } from './timeframes';

export const chartWidgets = {
  PortfolioChart,
  AssetChart,
  get lastChart(): AssetChart | null {
    return AssetChart.last;
  },
  fullscreenChart,
  venueMenu,
  chartAlert,
  tfLabel,
  tfButtons,
  TF_VIEW,
  rangeMs,
  ICON_MARKS,
  ICON_REPLAY,
  ICON_TRADE,
  assetForInst,
  assetsForInst,
  avgForInst,
  tradeMarks,
  portfolioMarks,
  marksOn,
  toggleMarks,
  alertLines,
  liqLines,
  setAlertFocus,
  setLiqFocus,
  openAlert,
};
Object.defineProperties(vc, Object.getOwnPropertyDescriptors(chartWidgets));

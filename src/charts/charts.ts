/**
 * The module `charts` on the app's global object `QZ`, which lets other parts of the app create charts and use their
 * colours and number formats.
 */
import { addAlpha } from '../foundation/pictures/colors';
import { QZ } from '../foundation/qz';
import { CanvasChart, createChart } from './chart';
import { getTradeMarksByBar } from './model/marks-by-bar';
import { areStudyNamesHidden } from './paint/chart-elements';
import { getChartColors } from './paint/theme-colours';
import { renderDonutChart } from './small/donut';
import { adaptLineColorToTheme } from './paint/monochrome';
import { paintSparkline } from './small/sparkline';
import { getChartFontSize } from './paint/chart-font';
import { formatCrosshairTime } from './model/time-labels';
import { formatAxisLabel, chooseRoundStep, getChartPriceDecimals, formatChartPrice } from './model/price-scale';

export const charts = {
  create: createChart,
  Chart: CanvasChart,
  theme: getChartColors,
  hexA: addAlpha,
  inkOf: adaptLineColorToTheme,
  fontPx: getChartFontSize,
  niceStep: chooseRoundStep,
  axisLabel: formatAxisLabel,
  priceDec: getChartPriceDecimals,
  priceLabel: formatChartPrice,
  fmtCrossTime: formatCrosshairTime,
  studyNamesOff: areStudyNamesHidden,
  markIndex: getTradeMarksByBar,
  spark: paintSparkline,
  donut: renderDonutChart,
};
QZ.charts = charts;

/**
 * The module `charts` on the app's global object `QZ`, which lets other parts of the app create charts and use their
 * colours and number formats.
 */
import { hexA } from '../foundation/pictures/colors';
import { QZ } from '../foundation/qz';
import { CanvasChart, create } from './chart';
import { markIndex } from './model/marks-by-bar';
import { studyNamesOff } from './paint/chart-elements';
import { theme } from './paint/theme-colours';
import { donut } from './small/donut';
import { inkOf } from './paint/monochrome';
import { spark } from './small/sparkline';
import { fontPx } from './paint/chart-font';
import { fmtCrossTime } from './model/time-labels';
import { axisLabel, niceStep, priceDec, priceLabel } from './model/price-scale';

export const charts = {
  create,
  Chart: CanvasChart,
  theme,
  hexA,
  inkOf,
  fontPx,
  niceStep,
  axisLabel,
  priceDec,
  priceLabel,
  fmtCrossTime,
  studyNamesOff,
  markIndex,
  spark,
  donut,
};
QZ.charts = charts;

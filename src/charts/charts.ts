/** The chart engine's face. The work is in the files beside it. */
import { hexA } from '../foundation/pictures/colors';
import { QZ } from '../foundation/qz';
import { theme } from './paint/colours';
import { donut } from './small/donut';
import { inkOf } from './paint/one-ink';
import { spark } from './small/sparkline';
import { fontPx } from './paint/text-size';
import { fmtCrossTime } from './model/time-texts';
import { axisLabel, niceStep, priceDec, priceLabel } from './model/value-scale';
import './charts.css';

export const charts = {
  theme,
  hexA,
  inkOf,
  fontPx,
  niceStep,
  axisLabel,
  priceDec,
  priceLabel,
  fmtCrossTime,
  spark,
  donut,
};
QZ.charts = charts;

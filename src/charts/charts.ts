/** The chart engine's face. The work is in the files beside it. */
import { hexA } from '../foundation/colors';
import { QZ } from '../foundation/qz';
import { theme } from './colours';
import { donut } from './donut';
import { inkOf } from './one-ink';
import { spark } from './sparkline';
import { fontPx } from './text-size';
import { fmtCrossTime } from './time-texts';
import { axisLabel, niceStep, priceDec, priceLabel } from './value-scale';

export const charts = {
  theme, hexA, inkOf, fontPx,
  niceStep, axisLabel, priceDec, priceLabel, fmtCrossTime,
  spark, donut,
};
QZ.charts = charts;

/** The face of trading on a chart; the work is in `chart/`. */
import { indexOfMoment } from '../charts/model/points';
import { AssetChart } from '../charts/widgets/asset/asset-chart';
import { QZ } from '../foundation/qz';
import { COLORS } from './account/texts';
import { tradingGuest } from './chart/guest';
import { attach } from './chart/layer';
import { fillTitle } from './chart/plot/fill-texts';
import { choices } from './chart/plot/order-menu';

export const chartTrade = { attach, COLORS, choices, barOf: indexOfMoment, fillTitle };
QZ.chartTrade = chartTrade;

AssetChart.guests.push(tradingGuest);

/** The chart options that the market pages share. Their charts show values of whole days, without a time of day. */
import type { ChartData, ChartLineSeries, ValuePoint } from '../../../charts/model/types';
import { DAY } from '../../../foundation/time/durations';
import type { DayValue } from '../../../market/datasets/types';
import type { PlotOptions } from './page-session';

export const HISTORY_RANGES = [
  ['1M', '30 дней'],
  ['3M', '90 дней'],
  ['1Y', '1 год'],
  ['ALL', 'Вся история'],
] as const;

export function createDailyChartPoints(rows: readonly DayValue[], divisor = 1): ValuePoint[] {
  return rows.map(([day, value]) => ({ t: Date.parse(day), v: value / divisor }));
}

/**
 * Returns the options of a chart that at first shows its whole range. The price scale formats its labels with
 * `data.fmt`, unless `data` has a `scaleFmt` or a `mode`.
 */
export function createFullRangePlot(data: ChartData<ValuePoint>): PlotOptions {
  const scale = data.fmt && !data.mode && { scaleFmt: data.fmt };
  return { data: { lastBadge: false, tfMs: DAY, ...scale, ...data }, view: { fitAll: true } };
}

export function createLinePlot(line: ChartLineSeries, options: ChartData<ValuePoint>): PlotOptions {
  return createFullRangePlot({ series: [line], ...options });
}

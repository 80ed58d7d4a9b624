/** The chart of a card. It is drawn into the body's `.an-plot` and lives as long as the build. */
import type { Period } from '../../../app/kit/periods';
import { create } from '../../../charts/chart';
import type { Chart, ChartData, ChartOptions, Value, ViewOptions } from '../../../charts/model/types';
import { partOf } from '../../../charts/widgets/bar';
import type { Day } from '../../../diary/types';
import { html, type Markup, type Part } from '../../../foundation/text/markup';
import { DAY } from '../../../foundation/time/durations';
import { bucketLabel, dayPoint, type Tf, TF_DAYS } from '../figures/buckets';
import type { Place } from './card';
import { bigSum } from './controls';
import { type Format, tone } from './pieces';
import { dayEndMs, dayStartMs } from '../../../foundation/time/days';

export const PLOT = html`<div class="an-plot"></div>`;
export const SHORT_PLOT = html`<div class="an-plot short"></div>`;

export function viewFor({ from, to }: Period): ViewOptions {
  if (!from && !to) return { fitAll: true };
  return { range: { from: from ? dayStartMs(from) : 0, to: to ? dayEndMs(to) - 1 : null } };
}

export function timed(tf: Tf, data: ChartData<Value>): ChartData<Value> {
  return { lastBadge: false, tfMs: TF_DAYS[tf] * DAY, ...data };
}

export function plot(
  { body, signal }: Place,
  data: ChartData<Value>,
  view: ViewOptions,
  legend?: ChartOptions<Value>['legend'],
): Chart<Value> {
  const chart = create(partOf(body, '.an-plot'), { kind: data.series ? 'lines' : 'bars', legend });
  signal.addEventListener('abort', () => chart.destroy());
  chart.set({ ...data, legendAt: view.range?.to }, view);
  chart.el.classList.toggle('bare', chart.points().length === 0);
  return chart;
}

interface Bars<Bucket> {
  buckets: readonly Bucket[];
  tf: Tf;
  fmt: Format;
  label: string;
  sumOf(bucket: Bucket): number;
  /** Stands after a bucket's sum. */
  beside?(bucket: Bucket): Part;
  /** Over the bars while none is touched. Without a sum a dash stands there: pressing it leaves a currency that has no rate. */
  whole: { caption: string; sum: number | null; beside?: Part };
}

/** A bar for each bucket, under the sum of the period or of the bar that is touched. */
export function bucketBars<Bucket extends { b: Day }>(place: Place, bars: Bars<Bucket>): Chart<Value> {
  const { buckets, tf, fmt, label, whole } = bars;
  const headline = (caption: string, sum: number | null, beside: Part): Markup => {
    const text = fmt(sum, true);
    return html`<span class="an-caption">${caption}</span><span class="an-headline">${bigSum(text, `fig ${tone(text)}`)}${beside}</span>`;
  };
  const points = buckets.map((bucket) => dayPoint(bucket.b, bars.sumOf(bucket)));
  const data = timed(tf, { points, fmt: (value) => fmt(value), label, signed: true });
  return plot(place, data, { fitAll: true }, (index, _point, _data, chart) => {
    const touched = chart.cross && buckets[index];
    if (touched) return headline(bucketLabel(touched.b, tf), bars.sumOf(touched), bars.beside?.(touched));
    return headline(whole.caption, whole.sum, whole.beside);
  });
}

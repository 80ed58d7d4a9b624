/**
 * Creates the chart of a card in the element `.an-plot`. The chart is destroyed when the card is built again or leaves
 * the screen.
 */
import type { DatePeriod } from '../../../app/kit/periods';
import { createChart } from '../../../charts/chart';
import type { Chart, ChartData, ChartOptions, ValuePoint, ViewOptions } from '../../../charts/model/types';
import type { Day } from '../../../diary/types';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { DAY } from '../../../foundation/time/durations';
import { formatBucket, createDayPoint, type AnalyticsTimeframe, DAYS_PER_TIMEFRAME } from '../figures/buckets';
import type { CardContext } from './card';
import { renderNextCurrencyButton } from './controls';
import { type FigureFormatter, getSignColorClass } from './figure-markup';
import { getEndOfDay, getStartOfDay } from '../../../foundation/time/days';
import { requireElement } from '../../../foundation/ui/elements';

export const PLOT_PLACEHOLDER = html`<div class="an-plot"></div>`;
export const SHORT_PLOT_PLACEHOLDER = html`<div class="an-plot short"></div>`;

export function createChartViewForPeriod({ from, to }: DatePeriod): ViewOptions {
  if (!from && !to) return { fitAll: true };
  return { range: { from: from ? getStartOfDay(from) : 0, to: to ? getEndOfDay(to) - 1 : null } };
}

export function addTimeframeToChartData(
  timeframe: AnalyticsTimeframe,
  data: ChartData<ValuePoint>,
): ChartData<ValuePoint> {
  return { lastBadge: false, tfMs: DAYS_PER_TIMEFRAME[timeframe] * DAY, ...data };
}

export function createCardChart(
  { body, signal }: CardContext,
  data: ChartData<ValuePoint>,
  view: ViewOptions,
  legend?: ChartOptions<ValuePoint>['legend'],
): Chart<ValuePoint> {
  const chart = createChart(requireElement(body, '.an-plot'), { kind: data.series ? 'lines' : 'bars', legend });
  signal.addEventListener('abort', () => chart.destroy());
  chart.set({ ...data, legendAt: view.range?.to }, view);
  chart.el.classList.toggle('bare', chart.points().length === 0);
  return chart;
}

interface BucketChartOptions<Bucket> {
  buckets: readonly Bucket[];
  timeframe: AnalyticsTimeframe;
  formatAmount: FigureFormatter;
  label: string;
  getAmount(bucket: Bucket): number;
  /** Renders a second figure after the amount of a period (`bucket`), such as the return in percent. */
  renderBeside?(bucket: Bucket): MarkupPart;
  /**
   * The headline while no bar is touched. If `sum` is null, it shows a dash. A click on the amount or the dash switches
   * the currency, so the user can also leave a currency without exchange rates.
   */
  periodTotal: { caption: string; sum: number | null; beside?: MarkupPart };
}

/**
 * Creates a chart with a bar for each bucket. Its headline shows the period's total, or the amount of the bar that is
 * touched.
 */
export function createBucketChart<Bucket extends { b: Day }>(
  cardContext: CardContext,
  options: BucketChartOptions<Bucket>,
): Chart<ValuePoint> {
  const { buckets, timeframe, formatAmount, label, periodTotal } = options;
  const renderHeadline = (caption: string, amount: number | null, beside: MarkupPart): Markup => {
    const text = formatAmount(amount, true);
    return html`<span class="an-caption">${caption}</span><span class="an-headline">${renderNextCurrencyButton(text, `fig ${getSignColorClass(text)}`)}${beside}</span>`;
  };
  const points = buckets.map((bucket) => createDayPoint(bucket.b, options.getAmount(bucket)));
  const data = addTimeframeToChartData(timeframe, { points, fmt: (value) => formatAmount(value), label, signed: true });
  return createCardChart(cardContext, data, { fitAll: true }, (index, _point, _data, chart) => {
    const touchedBucket = chart.cross && buckets[index];
    if (touchedBucket)
      return renderHeadline(
        formatBucket(touchedBucket.b, timeframe),
        options.getAmount(touchedBucket),
        options.renderBeside?.(touchedBucket),
      );
    return renderHeadline(periodTotal.caption, periodTotal.sum, periodTotal.beside);
  });
}

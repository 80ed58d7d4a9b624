/** Computes where everything in a frame of a chart is painted. This needs only sizes and text widths, and no canvas. */
import { clamp } from '../../foundation/helpers';
import type { ChartState } from './chart-state';
import { getLastPointValue, type PlotData } from './points';
import { type TimeLabel, computeTimeLabels } from './time-axis';
import type { ValueFormatter, ChartLayout } from './types';
import { computeAutoScaleRange, clampRange } from './value-range';
import { chooseRoundStep, getScaleFormatters, getScaleTicks } from './price-scale';
import { clampViewport, getPaintedBarRange } from './viewport';
import { getPriceLabelCenterY } from './price-label';

export interface FrameMetrics {
  w: number;
  h: number;
  /** The height of the legend above the plot. */
  padT: number;
  fontPx: number;
  textWidth(text: string): number;
}

export interface PreparedFrame {
  plotData: PlotData;
  layout: ChartLayout;
  /** The index of the first bar to paint. */
  i0: number;
  /** The index of the last bar to paint. */
  i1: number;
  ticks: { y: number; text: string }[];
  times: TimeLabel[];
  /** Formats a value for a label on the price scale. */
  formatValue: ValueFormatter;
  lastValue: number | null;
  /** The vertical centre of the last value's label on the price scale, or null if this label isn't shown. */
  lastValueLabelY: number | null;
}

const LEFT_PADDING = 4;
const MIN_TICK_DISTANCE = 42;

/** Replaces all digits with 0, so that the width of a text doesn't change with every new price. */
export function replaceDigitsWithZeros(text: string): string {
  return text.replace(/\d/g, '0');
}

/** Lays out a frame of a chart that has data. It also corrects the chart's viewport if that is outside its limits. */
export function layOutChartFrame(chart: ChartState, { w, h, padT, fontPx, textWidth }: FrameMetrics): PreparedFrame {
  const plotData = chart.getPlotData();
  const { data, points } = plotData;
  const n = points.length;
  const kit = chart.kind === 'price' ? chart.kit : null;
  const vp = (chart.vp ??= chart.getDefaultViewport());
  clampViewport(vp, n);
  const [i0, i1] = getPaintedBarRange(vp, n);
  const { lo, hi } = clampRange(
    chart.yManual ?? computeAutoScaleRange(plotData, i0, i1, kit?.bottomShare?.() ?? 0),
    data.bounds,
  );

  const padB = Math.round(fontPx * 2.1);
  const paneH = kit?.paneHeight?.(h, padT, padB) ?? 0;
  const plotH = Math.max(1, h - padT - padB - paneH);
  const Y = (value: number): number => padT + ((hi - value) / (hi - lo)) * plotH;

  const step = chooseRoundStep(hi - lo, clamp(Math.floor(plotH / MIN_TICK_DISTANCE), 3, 8));
  const lastValue = getLastPointValue(plotData);
  const wholePrices = data.priceAxis && chart.kind === 'price' && data.mode !== 'pct';
  const hostFormatters = data.scaleFmt && { tick: data.scaleFmt, value: data.scaleFmt };
  const formatters =
    hostFormatters ?? getScaleFormatters(step, data.mode ?? 'abs', wholePrices ? (lastValue ?? (lo + hi) / 2) : null);
  const ticks = getScaleTicks(lo, hi, step).map((tick) => ({ y: Y(tick), text: formatters.tick(tick) }));
  const hasLastValueLabel = lastValue !== null && data.lastBadge !== false;
  // The price scale must be wide enough for the crosshair's label, which can show any value of the range and may have
  // more decimals than the ticks.
  const widest = [...ticks.map(({ text }) => text), formatters.value(lo), formatters.value(hi)];
  const widths = widest.map((text) => textWidth(replaceDigitsWithZeros(text)));
  if (hasLastValueLabel) widths.push(textWidth(replaceDigitsWithZeros(formatters.value(lastValue))) + 10);

  const padR = Math.ceil(Math.max(0, ...widths)) + 14;
  const plotW = Math.max(1, w - LEFT_PADDING - padR);
  const slot = plotW / vp.bars;
  const { right } = vp;
  const X = (index: number): number => LEFT_PADDING + plotW - (right - index + 0.5) * slot;
  return {
    plotData,
    layout: { padL: LEFT_PADDING, padR, padT, padB, slot, n, plotW, plotH, paneH, X, Y, lo, hi, w, h, step },
    i0,
    i1,
    ticks,
    times: computeTimeLabels({ i0, i1, points, tfMs: data.tfMs, x: X, slot, left: LEFT_PADDING, width: plotW, fontPx }),
    formatValue: formatters.value,
    lastValue,
    lastValueLabelY: hasLastValueLabel ? getPriceLabelCenterY({ Y, padT, plotH }, lastValue) : null,
  };
}

/** The legend line over the plot, with the values of one bar. */
import { i18n } from '../../foundation/i18n';
import { sanitizeColor, renderColorSwatch } from '../../foundation/pictures/colors';
import { html, type Markup } from '../../foundation/text/markup';
import { computeGainExcludingDeposits } from './gain-excluding-deposits';
import { getTradeMarksByBar, MARK_SIDES } from './marks-by-bar';
import type { PlotData } from './points';
import type { Candle, ValueFormatter, MarkSide, ChartLineSeries } from './types';
import { getChartPriceDecimals } from './price-scale';
import { formatNumber, formatPercent, getFormattedNumberSign } from '../../foundation/text/numbers';
import { isFiniteNumber } from '../../foundation/type-guards';

const MAX_SERIES = 6;
const MAX_MARKS = 3;
const MARK_SIGNS: Record<MarkSide, string> = { buy: '▲', sell: '▼', in: '⊕', out: '⊖' };
const MARK_CLASSES: Record<MarkSide, string> = { buy: 'pos', sell: 'neg', in: '', out: '' };
/** Not translated: the short names of open, high, low and close. All other languages use the English ones. */
const PRICE_NAMES = { ru: ['Откр', 'Макс', 'Мин', 'Закр'], zh: ['开', '高', '低', '收'], en: ['O', 'H', 'L', 'C'] };

/** Formats a value with two decimals, or with more if the value is closer to 0 than 0.001. */
const formatPlainNumber: ValueFormatter = (value) =>
  formatNumber(value, value && Math.abs(value) < 0.001 ? getChartPriceDecimals(value) : 2);

export function getValueFormatter({ data }: PlotData): ValueFormatter {
  return data.fmt ?? formatPlainNumber;
}

function formatOrDash(value: number | null | undefined, fmt: ValueFormatter): string {
  return isFiniteNumber(value) ? fmt(value) : '—';
}

function renderPriceLegend(
  { o, h, l, c, flow = 0 }: Candle,
  previous: Candle | undefined,
  fmt: ValueFormatter,
  candles: boolean,
): Markup {
  const { change, capital } = previous
    ? computeGainExcludingDeposits(previous.c, flow, c)
    : computeGainExcludingDeposits(o, 0, c);
  const tone = change >= 0 ? 'pos' : 'neg';
  const written = fmt(change, c);
  const amount = change === 0 ? '0' : `${getFormattedNumberSign(written) > 0 ? '+' : ''}${written}`;
  const names = PRICE_NAMES[i18n.base()];
  const prices = candles
    ? [o, h, l, c].map((price, k) => html`<span>${names[k]} <b class="${tone}">${fmt(price)}</b></span>`)
    : html`<span><b>${fmt(c)}</b></span>`;
  return html`${prices}<span><b class="${tone}">${amount} (${formatPercent(capital ? change / capital : 0)})</b></span>`;
}

/** Replaces a line's colour with the one in which the theme paints it. */
type ThemeColorMapper = (color: string) => string;

function renderSeriesLegend(
  all: readonly ChartLineSeries[],
  index: number,
  fmt: ValueFormatter,
  mapColor: ThemeColorMapper,
  usesLastValues: boolean,
): Markup {
  const valueOf = ({ points }: ChartLineSeries): number | null | undefined =>
    points[index]?.v ?? (usesLastValues ? points.findLast(({ v }) => isFiniteNumber(v))?.v : null);
  const sizeOf = (series: ChartLineSeries): number => Math.abs(valueOf(series) ?? 0);
  const shown =
    all.length <= MAX_SERIES
      ? all
      : all.filter((series) => isFiniteNumber(valueOf(series))).toSorted((a, b) => sizeOf(b) - sizeOf(a));
  const segments = shown.slice(0, MAX_SERIES).map((series) => {
    const sign = renderColorSwatch(sanitizeColor(all.length === 1 ? mapColor(series.color) : series.color));
    return html`<span>${sign}${series.name} <b>${formatOrDash(valueOf(series), series.fmt ?? fmt)}</b></span>`;
  });
  return html`${segments}`;
}

/**
 * Renders the values of a bar. If `usesLastValues` is true, a line that has no value at this bar shows its newest one.
 */
export function renderBarLegend(
  plotData: PlotData,
  barIndex: number,
  mapColor: ThemeColorMapper = (color) => color,
  usesLastValues = false,
): Markup {
  const fmt = getValueFormatter(plotData);
  if (plotData.shape === 'lines') return renderSeriesLegend(plotData.series, barIndex, fmt, mapColor, usesLastValues);
  if (plotData.shape === 'bars') {
    const value = plotData.points[barIndex]?.v;
    const tone = plotData.data.signed && isFiniteNumber(value) ? (value >= 0 ? 'pos' : 'neg') : '';
    return html`<span>${plotData.data.label} <b class="${tone}">${formatOrDash(value, fmt)}</b></span>`;
  }
  const candle = plotData.points[barIndex];
  if (!candle) return html``;
  return renderPriceLegend(candle, plotData.points[barIndex - 1], fmt, plotData.shape === 'candles');
}

export function renderTradeMarksLegend(plotData: PlotData, barIndex: number): Markup {
  const ofBar = getTradeMarksByBar(plotData, plotData.points).get(barIndex);
  const all = MARK_SIDES.flatMap((side) =>
    (ofBar?.[side] ?? []).map(
      ({ text }) => html`<span class="lg-mark ${MARK_CLASSES[side]}">${MARK_SIGNS[side]} ${text}</span>`,
    ),
  );
  const more = all.length > MAX_MARKS && html` <b>+${all.length - MAX_MARKS}</b>`;
  return html`${all.slice(0, MAX_MARKS)}${more}`;
}

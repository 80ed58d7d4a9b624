/** The result of measuring the change between two bars that the user has chosen on a chart. */
import { html, type Markup } from '../../foundation/text/markup';
import { computeGainExcludingDeposits } from './gain-excluding-deposits';
import { getValueFormatter } from './legend';
import type { PlotData } from './points';
import { formatCrosshairTime } from './time-labels';
import { i18n } from '../../foundation/i18n';
import { getSignClass, clamp } from '../../foundation/helpers';
import { sum } from '../../foundation/lists';
import { formatPercent } from '../../foundation/text/numbers';
import { isFiniteNumber } from '../../foundation/type-guards';

export interface Measurement {
  /** The index of the earlier of the two measured bars. */
  a: number;
  /** The index of the later of the two measured bars. */
  b: number;
  /** The value at the earlier of the two measured bars. */
  va: number;
  /** The value at the later of the two measured bars. */
  vb: number;
  /**
   * The change from the earlier to the later bar, not counting deposits and withdrawals. In a bar chart of incomes or
   * flows, the sum of the measured bars.
   */
  dv: number;
  /** The measurement as text, which replaces the chart's legend while a measurement is shown. */
  html: Markup;
}

/** Not translated: the word for bars. All other languages use "bars". */
const BAR_UNITS: Partial<Record<string, string>> = { ru: 'св.', zh: '根K线' };

function getValuesAtEnds(plotData: PlotData, a: number, b: number): (number | null | undefined)[] {
  if (plotData.shape === 'bars') return [plotData.points[a]?.v, plotData.points[b]?.v];
  if (plotData.shape !== 'lines') return [plotData.points[a]?.c, plotData.points[b]?.c];
  return (
    plotData.series.map(({ points }) => [points[a]?.v, points[b]?.v]).find((both) => both.every(isFiniteNumber)) ?? []
  );
}

/**
 * Returns the sum of the bars from index `a` to `b` if they show amounts that can be added up, such as incomes or
 * flows. Returns null for all other data.
 */
function sumSignedBars(plotData: PlotData, a: number, b: number): number | null {
  if (plotData.shape !== 'bars' || !plotData.data.signed || plotData.data.mode === 'pct') return null;
  return sum(plotData.points.slice(a, b + 1), ({ v }) => v);
}

/**
 * Returns the net amount that was paid into the portfolio after bar `a` and up to bar `b`. The amount is 0 for a chart
 * that doesn't show a portfolio.
 */
function sumFlowsAfter(plotData: PlotData, a: number, b: number): number {
  if (plotData.shape === 'bars' || plotData.shape === 'lines') return 0;
  return sum(plotData.points.slice(a + 1, b + 1), ({ flow }) => flow);
}

export function measureBetweenBars(plotData: PlotData, firstIndex: number, secondIndex: number): Measurement | null {
  const { data, points } = plotData;
  const clampIndex = (index: number): number => clamp(index, 0, points.length - 1);
  const [a, b] = [clampIndex(Math.min(firstIndex, secondIndex)), clampIndex(Math.max(firstIndex, secondIndex))];
  const [va, vb] = getValuesAtEnds(plotData, a, b);
  if (!isFiniteNumber(va) || !isFiniteNumber(vb)) return null;
  const fmt = getValueFormatter(plotData);
  const total = sumSignedBars(plotData, a, b);
  // The change is computed without deposits and withdrawals, like that of a single candle.
  const { change, capital } = computeGainExcludingDeposits(va, sumFlowsAfter(plotData, a, b), vb);
  const dv = total ?? change;
  const relative = total !== null || capital === 0 ? '' : ` (${formatPercent(dv / Math.abs(capital))})`;
  const amount = fmt(dv, vb);
  // The formatter for flows already writes a plus sign.
  const sign = dv > 0 && !amount.startsWith('+') ? '+' : '';
  const written = data.mode === 'pct' ? formatPercent(dv) : `${sign}${amount}${relative}`;
  const timeOf = (index: number): string => formatCrosshairTime(points[index]?.t ?? 0, data.intraday);
  const segments = [
    html`<span>${timeOf(a)} → ${timeOf(b)}</span>`,
    html`<b class="${dv === 0 ? '' : getSignClass(dv)}">${written}</b>`,
    total === null && html`<span>${fmt(va)} → ${fmt(vb)}</span>`,
    b > a && html`<span class="muted">${b - a + Number(total !== null)} ${BAR_UNITS[i18n.lang] ?? 'bars'}</span>`,
  ];
  return { a, b, va, vb, dv, html: html`${segments}` };
}

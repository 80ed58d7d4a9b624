/** The tooltip with the liquidations of the column under the pointer. */
import type { Chart, ValuePoint } from '../../charts/model/types';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { DAY } from '../../foundation/time/durations';
import { formatDayAndTime } from '../../market/datasets/texts';
import { liq } from '../../market/liq';
import type { LiquidationChartColumns, LiquidationColumn } from '../../market/liquidations/columns';
import { setHtml } from '../../foundation/ui/elements';
import { formatPercent } from '../../foundation/text/numbers';
import { formatTime } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';

const formatUtcDay = (ms: number): string => formatDate(new Date(ms).toISOString().slice(0, 10));

function formatColumnTime(columnStart: number, columnMs: number): string {
  if (columnMs < DAY) return `${formatDayAndTime(columnStart)}–${formatTime(columnStart + columnMs, false)}`;
  return columnMs > DAY
    ? `${formatUtcDay(columnStart)} – ${formatUtcDay(columnStart + columnMs - 1)}`
    : formatUtcDay(columnStart);
}

const renderTotalLine = (label: string, size: number, className = ''): Markup =>
  html`<p><span>${label}</span><b class="num ${className}">${liq.usd(size)}</b></p>`;

function renderTooltip({ t: columnStart, long, short, ex }: LiquidationColumn, columnMs: number): Markup {
  const total = long + short;
  const exchanges = ex
    .toSorted((a, b) => b[2] + b[3] - a[2] - a[3])
    .map(
      ([, id, longs, shorts]) =>
        html`<tr><td><span class="liq-name">${liq.exIcon(id)}${liq.exName(id)}</span></td><td class="neg">${liq.usd(longs)}</td><td class="pos">${liq.usd(shorts)}</td><td>${total > 0 && formatPercent((longs + shorts) / total, 0, false)}</td></tr>`,
    );
  const parts =
    ex.length > 0
      ? html`<table class="num"><tbody>${exchanges}</tbody></table>`
      : total === 0 && html`<p>${T('Ликвидаций нет')}</p>`;
  return html`<b>${formatColumnTime(columnStart, columnMs)}</b>${renderTotalLine(T('Всего'), total)}${renderTotalLine(T('Лонги'), long, 'neg')}${renderTotalLine(T('Шорты'), short, 'pos')}${parts}`;
}

/**
 * Shows the tooltip beside the column under the pointer: to its right, or to its left if the tooltip would cover the
 * price scale. Hides the tooltip if there is no such column.
 */
export function updateLiquidationTooltip(
  tooltip: HTMLElement | null,
  { cross, layout }: Chart<ValuePoint>,
  data: LiquidationChartColumns | null,
): void {
  if (!tooltip) return;
  const column = cross && data?.cols[cross.i];
  tooltip.hidden = !column;
  if (!cross || !column || !data || !layout) return;
  setHtml(tooltip, renderTooltip(column, data.step));
  const columnLeft = layout.X(cross.i) - layout.slot / 2;
  const fitsOnRight = columnLeft + 14 + tooltip.offsetWidth <= layout.w - 70;
  tooltip.style.left = `${fitsOnRight ? columnLeft + 14 : Math.max(4, columnLeft - 10 - tooltip.offsetWidth)}px`;
}

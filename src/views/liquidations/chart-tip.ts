/** The tooltip with the liquidations of the column under the pointer. */
import type { Chart, Value } from '../../charts/model/types';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { DAY } from '../../foundation/time/durations';
import { when } from '../../market/documents/texts';
import { liq } from '../../market/liq';
import type { LiquidationColumns, TimeColumn } from '../../market/liquidations/columns';
import { setHtml } from '../../foundation/ui/elements';
import { pct } from '../../foundation/text/numbers';
import { fmtTime } from '../../foundation/time/clock';
import { fmtDate } from '../../foundation/time/date-text';

const utcDay = (ms: number): string => fmtDate(new Date(ms).toISOString().slice(0, 10));

function timeSpan(t: number, step: number): string {
  if (step < DAY) return `${when(t)}–${fmtTime(t + step, false)}`;
  return step > DAY ? `${utcDay(t)} – ${utcDay(t + step - 1)}` : utcDay(t);
}

const line = (label: string, size: number, cls = ''): Markup =>
  html`<p><span>${label}</span><b class="num ${cls}">${liq.usd(size)}</b></p>`;

function content({ t, long, short, ex }: TimeColumn, step: number): Markup {
  const total = long + short;
  const exchanges = ex
    .toSorted((a, b) => b[2] + b[3] - a[2] - a[3])
    .map(
      ([, id, longs, shorts]) =>
        html`<tr><td><span class="liq-name">${liq.exIcon(id)}${liq.exName(id)}</span></td><td class="neg">${liq.usd(longs)}</td><td class="pos">${liq.usd(shorts)}</td><td>${total > 0 && pct((longs + shorts) / total, 0, false)}</td></tr>`,
    );
  const parts =
    ex.length > 0
      ? html`<table class="num"><tbody>${exchanges}</tbody></table>`
      : total === 0 && html`<p>${T('Ликвидаций нет')}</p>`;
  return html`<b>${timeSpan(t, step)}</b>${line(T('Всего'), total)}${line(T('Лонги'), long, 'neg')}${line(T('Шорты'), short, 'pos')}${parts}`;
}

/** Shows the tooltip to the right of the column, or to its left where it would cover the price scale. */
export function positionChartTooltip(
  tip: HTMLElement | null,
  { cross, layout }: Chart<Value>,
  data: LiquidationColumns | null,
): void {
  if (!tip) return;
  const column = cross && data?.cols[cross.i];
  tip.hidden = !column;
  if (!cross || !column || !data || !layout) return;
  setHtml(tip, content(column, data.step));
  const x = layout.X(cross.i) - layout.slot / 2;
  const fits = x + 14 + tip.offsetWidth <= layout.w - 70;
  tip.style.left = `${fits ? x + 14 : Math.max(4, x - 10 - tip.offsetWidth)}px`;
}

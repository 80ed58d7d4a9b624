/** Figures as the cards write them. */
import { pctPill } from '../../../app/kit/pills';
import { engine } from '../../../diary/engine';
import { T } from '../../../foundation/i18n';
import { type Color, colorSwatch } from '../../../foundation/pictures/colors';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { type OptionalNumber, getFormattedNumberSign, num } from '../../../foundation/text/numbers';
import type { ValueChange } from '../figures/buckets';
import './parts.css';
import { signClass } from '../../../foundation/helpers';
import { curSym, formatMoney, curSmall } from '../../../foundation/text/money';

/** With `sign`, a plus stands before what is above 0. */
export type AmountFormatter = (value: OptionalNumber, sign?: boolean) => string;

export function fmtCur(cur: string): AmountFormatter {
  const dec = cur === 'BTC' ? 5 : curSmall(cur) ? 0 : 2;
  return (value, sign = false) => formatMoney(value, cur, { dec, sign });
}

/** Units of a country's money for a dollar; its sign follows in every language. Of pounds a hundredth is more than they move in months. */
export function createRateFormatter(cur: string): AmountFormatter {
  const dec = (engine.rate(cur) ?? 10) < 10 ? 4 : 2;
  return (value, sign = false) => (value == null ? '—' : `${num(value, dec, { sign })}\u00a0${curSym(cur)}`);
}

/** The colour of a figure as it is written: what rounds to zero has none. */
export function getSignClass(text: string): string {
  return signClass(getFormattedNumberSign(text));
}

export function renderSignedFigure(text: string): Markup {
  return html`<span class="num ${getSignClass(text)}">${text}</span>`;
}

/** Captions are translated already. */
export function cells(list: readonly (readonly [caption: MarkupPart, value: MarkupPart])[]): Markup {
  const each = list.map(
    ([caption, value]) => html`<div><dt>${caption}</dt><dd class="num" data-fit="10">${value}</dd></div>`,
  );
  return html`<dl class="an-cells">${each}</dl>`;
}

export function renderEmptyNote(phrase: string): Markup {
  return html`<p class="an-nothing">${T(phrase)}</p>`;
}

/** A name with small print under it, and figures on the right. */
export function renderRowContent(title: MarkupPart, under: MarkupPart, right: MarkupPart): Markup {
  return html`<span><span class="row-t">${title}</span>${under && html`<span class="row-s">${under}</span>`}</span><span class="row-r">${right}</span>`;
}

export function row(title: MarkupPart, under: MarkupPart, right: MarkupPart): Markup {
  return html`<div class="row an-row">${renderRowContent(title, under, right)}</div>`;
}

const BATCH = 24;

/** Any number of rows, in a list that scrolls by itself. */
export function renderScrollList(rows: readonly Markup[]): Markup {
  const batches = Array.from({ length: Math.ceil(rows.length / BATCH) }, (_, i) => {
    const batch = rows.slice(i * BATCH, (i + 1) * BATCH);
    return i === 0 ? batch : html`<div class="an-batch" style="--n:${batch.length}">${batch}</div>`;
  });
  return html`<div class="rows an-list long" tabindex="0">${batches}</div>`;
}

export function renderAmountAndReturn(amount: string, fraction: number | null): Markup {
  return html`<b>${renderSignedFigure(amount)}</b>${pctPill(fraction)}`;
}

/** How a line of the chart went over the period. */
export function renderChangeRow(
  { name, color }: { name: string; color: Color },
  change: ValueChange,
  fmt: AmountFormatter,
): Markup {
  const title = html`${colorSwatch(color)}<span class="ell">${name}</span>`;
  return row(title, `${fmt(change.a)} → ${fmt(change.b)}`, renderAmountAndReturn(fmt(change.d, true), change.pct));
}

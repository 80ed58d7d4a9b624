/** Figures as the cards write them. */
import { pctPill } from '../../../app/kit/pills';
import { engine } from '../../../diary/engine';
import { T } from '../../../foundation/i18n';
import { type Color, swatch } from '../../../foundation/pictures/colors';
import { html, type Markup, type Part } from '../../../foundation/text/markup';
import { type Figure, shownSign, num } from '../../../foundation/text/numbers';
import type { Change } from '../figures/buckets';
import './parts.css';
import { signClass } from '../../../foundation/helpers';
import { curSym, moneyText, curSmall } from '../../../foundation/text/money';

/** With `sign`, a plus stands before what is above 0. */
export type Format = (value: Figure, sign?: boolean) => string;

export function fmtCur(cur: string): Format {
  const dec = cur === 'BTC' ? 5 : curSmall(cur) ? 0 : 2;
  return (value, sign = false) => moneyText(value, cur, { dec, sign });
}

/** Units of a country's money for a dollar; its sign follows in every language. Of pounds a hundredth is more than they move in months. */
export function fmtRate(cur: string): Format {
  const dec = (engine.rate(cur) ?? 10) < 10 ? 4 : 2;
  return (value, sign = false) => (value == null ? '—' : `${num(value, dec, { sign })}\u00a0${curSym(cur)}`);
}

/** The colour of a figure as it is written: what rounds to zero has none. */
export function tone(text: string): string {
  return signClass(shownSign(text));
}

export function toned(text: string): Markup {
  return html`<span class="num ${tone(text)}">${text}</span>`;
}

/** Captions are translated already. */
export function cells(list: readonly (readonly [caption: Part, value: Part])[]): Markup {
  const each = list.map(
    ([caption, value]) => html`<div><dt>${caption}</dt><dd class="num" data-fit="10">${value}</dd></div>`,
  );
  return html`<dl class="an-cells">${each}</dl>`;
}

export function nothing(phrase: string): Markup {
  return html`<p class="an-nothing">${T(phrase)}</p>`;
}

/** A name with small print under it, and figures on the right. */
export function rowInside(title: Part, under: Part, right: Part): Markup {
  return html`<span><span class="row-t">${title}</span>${under && html`<span class="row-s">${under}</span>`}</span><span class="row-r">${right}</span>`;
}

export function row(title: Part, under: Part, right: Part): Markup {
  return html`<div class="row an-row">${rowInside(title, under, right)}</div>`;
}

const BATCH = 24;

/** Any number of rows, in a list that scrolls by itself. */
export function longList(rows: readonly Markup[]): Markup {
  const batches = Array.from({ length: Math.ceil(rows.length / BATCH) }, (_, i) => {
    const batch = rows.slice(i * BATCH, (i + 1) * BATCH);
    return i === 0 ? batch : html`<div class="an-batch" style="--n:${batch.length}">${batch}</div>`;
  });
  return html`<div class="rows an-list long" tabindex="0">${batches}</div>`;
}

export function amountAndReturn(amount: string, fraction: number | null): Markup {
  return html`<b>${toned(amount)}</b>${pctPill(fraction)}`;
}

/** How a line of the chart went over the period. */
export function changeRow({ name, color }: { name: string; color: Color }, change: Change, fmt: Format): Markup {
  const title = html`${swatch(color)}<span class="ell">${name}</span>`;
  return row(title, `${fmt(change.a)} → ${fmt(change.b)}`, amountAndReturn(fmt(change.d, true), change.pct));
}

/** What the market's pages are made of. Titles and labels come translated. */
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type Part } from '../../../foundation/text/markup';
import { shownSign } from '../../../foundation/text/numbers';
import { emptyState, waitingState } from '../../../foundation/ui/empty';
import './pieces.css';
import { seg } from '../../../foundation/ui/choices';
import { clamp, signClass } from '../../../foundation/helpers';

export function card(title: string, tools: Part, content: Part, cls = ''): Markup {
  return html`<section class="card ${cls}"><div class="card-head mk-head"><h2 class="title">${title}</h2>${tools}</div>${content}</section>`;
}

/** The page's first pane: what it is, the figure, and a line about it. */
export function hero(label: string, tools: Part, figure: Part, note: Part, more: Part): Markup {
  return html`<section class="card"><div class="mk-label"><h2>${label}</h2>${tools}</div>
    <p class="mk-figure fig" data-fit="14">${figure}</p>${note && html`<p class="mk-note">${note}</p>`}${more}</section>`;
}

export type Cell = readonly [label: string, figure: Part, note?: Part];

export function cells(list: readonly Cell[]): Markup | false {
  const all = list.map(
    ([label, figure, note]) =>
      html`<div><dt>${label}</dt><dd class="num" data-fit="10">${figure}</dd>${note && html`<dd class="hint">${note}</dd>`}</div>`,
  );
  return all.length > 0 && html`<dl class="mk-cells">${all}</dl>`;
}

/** A signed figure in the colour of its sign. */
export function signed(text: string): Markup {
  return html`<b class="num ${signClass(shownSign(text))}">${text}</b>`;
}

export function choices(of: { offered: readonly (readonly [string, string])[]; now(): string }, attr: string): Markup {
  return seg(
    of.offered.map(([code, label]) => [code, T(label)]),
    of.now(),
    attr,
  );
}

/** Longs beside shorts; `longs` is their share. */
export function splitBar(longs: number): Markup {
  return html`<span class="mix split"><i style="width:${(longs * 100).toFixed(1)}%"></i><i></i></span>`;
}

export function progress(share: number): Markup {
  return html`<div class="mk-progress"><i style="width:${(clamp(share, 0, 1) * 100).toFixed(2)}%"></i></div>`;
}

/** `count`: how many there are of what it stands for. */
export function toolButton(attr: string, name: string, label: string, lit: boolean, count = 0): Markup {
  const badge = count > 0 && html`<span class="badge cnt">${count}</span>`;
  return html`<button type="button" class="icon-btn sm mk-tool" data-${attr} aria-pressed="${String(lit)}" aria-label="${label}" title="${label}">${icon(name)}${badge}</button>`;
}

export function warning(text: string): Markup {
  return html`<p class="mk-warning">${icon('info')}<span>${text}</span></p>`;
}

/** In the place of what hasn't come: a spinner while it may, else a sign. */
export function absent(text: string, sign?: string, action?: Part): Markup {
  const state = sign ? emptyState(sign, { text, more: action }) : waitingState(text);
  return html`<div class="mk-absent" role="status">${state}</div>`;
}

export const noConnection = (): Markup =>
  absent(T('Нет связи с сервером. Данные появятся, когда связь будет.'), 'cloud');

export const alone = (content: Markup): Markup =>
  html`<div class="win"><section class="card">${content}</section></div>`;

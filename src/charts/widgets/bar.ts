/** The controls over a chart. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { series } from '../../market/series';
import type { Timeframe } from '../../market/types';
import type { PriceType } from '../model/types';
import { marksOn } from './notes/marks';
import { tfLabel } from './timeframes';
import './bar.css';
import { $, $$ } from '../../foundation/ui/elements';
import { intoMiddle } from '../../foundation/ui/into-middle';

export function drawn(lines: string, filled = ''): Markup {
  const shapes = html`<path d="${lines}"/>${filled && html`<path fill="currentColor" d="${filled}"/>`}`;
  return html`<svg class="ic" viewBox="0 0 24 24" aria-hidden="true">${shapes}</svg>`;
}

export const ICON_MARKS = drawn('M7 12.5V20M17 11.5V4', 'M7 4l3.4 6.5H3.6zM17 20l3.4-6.5h-6.8z');
export const ICON_REPLAY = drawn('M4.5 9A8 8 0 1 1 4 13M4 4.5V9h4.5', 'M10.5 9.2v5.6l4.6-2.8z');
export const ICON_TRADE = drawn('M8 19V5M4 9l4-4 4 4M16 5v14M12 15l4 4 4-4');

function choice(attribute: string, value: string, chosen: string, content: Markup | string, label?: string): Markup {
  const on = value === chosen;
  const name = label && html`aria-label="${label}" title="${label}"`;
  return html`<button type="button" class="${on && 'active'}" aria-pressed="${String(on)}" data-${attribute}="${value}" ${name}>${content}</button>`;
}

export function tfButtons(tf: string, attribute: string, list: readonly Timeframe[] = series.TF_LIST): Markup {
  const buttons = list.map((code) => choice(attribute, code, tf, tfLabel(code)));
  return html`<div class="seg quiet tv-tf" role="group">${buttons}</div>`;
}

export function typeButtons(type: PriceType, attribute: string): Markup {
  const buttons = [
    choice(attribute, 'candles', type, icon('candles'), T('Свечи')),
    choice(attribute, 'line', type, icon('line'), T('Линия')),
  ];
  return html`<div class="seg quiet tv-type" role="group">${buttons}</div>`;
}

export function toolButton(attribute: string, label: string, picture: Markup | string, pressed?: boolean): Markup {
  const state = pressed !== undefined && html`aria-pressed="${String(pressed)}"`;
  return html`<button type="button" class="icon-btn sm" data-${attribute} aria-label="${label}" title="${label}" ${state}>${picture}</button>`;
}

export function marksButton(attribute: string): Markup {
  return toolButton(attribute, T('Мои сделки на графике'), ICON_MARKS, marksOn());
}

export function fullscreenButton(attribute: string): Markup {
  return toolButton(attribute, T('Во весь экран'), icon('expand'));
}

export function priceType(code: unknown): PriceType {
  return code === 'line' ? 'line' : 'candles';
}

export function markChosen(host: Element, attribute: string, value: string): void {
  for (const button of $$(`[data-${attribute}]`, host)) {
    const on = button.dataset[attribute] === value;
    button.classList.toggle('active', on);
    button.setAttribute('aria-pressed', String(on));
    if (on) intoMiddle(button);
  }
}

/** What the button with each data attribute does; it gets that attribute's value. */
export type Presses = Readonly<Record<string, (value: string, button: HTMLElement) => unknown>>;

export function onPresses(host: HTMLElement, signal: AbortSignal, presses: Presses): void {
  const answer = ({ target }: Event): void => {
    const button = target instanceof Element ? target.closest('button') : null;
    if (!button) return;
    for (const [attribute, value = ''] of Object.entries(button.dataset)) presses[attribute]?.(value, button);
  };
  host.addEventListener('click', answer, { signal });
}

/** An element of markup that the widget has just written itself. */
export function partOf(host: Element, selector: string): HTMLElement {
  const found = $(selector, host);
  if (!found) throw new Error(`a chart without ${selector}`);
  return found;
}

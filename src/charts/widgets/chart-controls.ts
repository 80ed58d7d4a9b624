/** The buttons above a chart, and functions that handle their clicks. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { series } from '../../market/series';
import type { Timeframe } from '../../market/types';
import type { PriceChartType } from '../model/types';
import { areTradeMarksShown } from './annotations/trade-marks';
import { getChartTimeframeLabel } from './timeframes';
import './chart-controls.css';
import { $$ } from '../../foundation/ui/elements';
import { scrollToHorizontalCenter } from '../../foundation/ui/scroll-to-center';

export function renderSvgIcon(strokedPath: string, filledPath = ''): Markup {
  const shapes = html`<path d="${strokedPath}"/>${filledPath && html`<path fill="currentColor" d="${filledPath}"/>`}`;
  return html`<svg class="ic" viewBox="0 0 24 24" aria-hidden="true">${shapes}</svg>`;
}

export const ICON_MARKS = renderSvgIcon('M7 12.5V20M17 11.5V4', 'M7 4l3.4 6.5H3.6zM17 20l3.4-6.5h-6.8z');
export const ICON_REPLAY = renderSvgIcon('M4.5 9A8 8 0 1 1 4 13M4 4.5V9h4.5', 'M10.5 9.2v5.6l4.6-2.8z');
export const ICON_TRADE = renderSvgIcon('M8 19V5M4 9l4-4 4 4M16 5v14M12 15l4 4 4-4');

function renderChoiceButton(
  attribute: string,
  value: string,
  chosen: string,
  content: Markup | string,
  label?: string,
): Markup {
  const on = value === chosen;
  const name = label && html`aria-label="${label}" title="${label}"`;
  return html`<button type="button" class="${on && 'active'}" aria-pressed="${String(on)}" data-${attribute}="${value}" ${name}>${content}</button>`;
}

/**
 * Renders a button for each timeframe. `attribute` is the name of the data attribute that contains the button's
 * timeframe.
 */
export function renderChartTimeframeButtons(
  tf: string,
  attribute: string,
  list: readonly Timeframe[] = series.TF_LIST,
): Markup {
  const buttons = list.map((code) => renderChoiceButton(attribute, code, tf, getChartTimeframeLabel(code)));
  return html`<div class="seg quiet tv-tf" role="group">${buttons}</div>`;
}

export function renderChartTypeButtons(type: PriceChartType, dataAttribute: string): Markup {
  const buttons = [
    renderChoiceButton(dataAttribute, 'candles', type, icon('candles'), T('Свечи')),
    renderChoiceButton(dataAttribute, 'line', type, icon('line'), T('Линия')),
  ];
  return html`<div class="seg quiet tv-type" role="group">${buttons}</div>`;
}

export function renderChartToolButton(
  dataAttribute: string,
  label: string,
  picture: Markup | string,
  pressed?: boolean,
): Markup {
  const state = pressed !== undefined && html`aria-pressed="${String(pressed)}"`;
  return html`<button type="button" class="icon-btn sm" data-${dataAttribute} aria-label="${label}" title="${label}" ${state}>${picture}</button>`;
}

export function renderTradeMarksButton(dataAttribute: string): Markup {
  return renderChartToolButton(dataAttribute, T('Мои сделки на графике'), ICON_MARKS, areTradeMarksShown());
}

export function renderFullscreenButton(dataAttribute: string): Markup {
  return renderChartToolButton(dataAttribute, T('Во весь экран'), icon('expand'));
}

export function parsePriceChartType(code: unknown): PriceChartType {
  return code === 'line' ? 'line' : 'candles';
}

export function markSelectedButton(container: Element, dataAttribute: string, value: string): void {
  for (const button of $$(`[data-${dataAttribute}]`, container)) {
    const on = button.dataset[dataAttribute] === value;
    button.classList.toggle('active', on);
    button.setAttribute('aria-pressed', String(on));
    if (on) scrollToHorizontalCenter(button);
  }
}

/** Click handlers by the button's data attribute. Each gets the value of that attribute. */
export type ButtonHandlers = Readonly<Record<string, (value: string, button: HTMLElement) => unknown>>;

export function bindButtonClicks(container: HTMLElement, signal: AbortSignal, handlers: ButtonHandlers): void {
  const handleClick = ({ target }: Event): void => {
    const button = target instanceof Element ? target.closest('button') : null;
    if (!button) return;
    for (const [attribute, value = ''] of Object.entries(button.dataset)) handlers[attribute]?.(value, button);
  };
  container.addEventListener('click', handleClick, { signal });
}

/**
 * Renders the common parts of the market pages. Titles and labels must already be translated, except those of
 * `renderChoiceButtons`.
 */
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { getFormattedNumberSign } from '../../../foundation/text/numbers';
import { renderEmptyState, renderLoadingState } from '../../../foundation/ui/empty-state';
import './page-markup.css';
import { renderSegmentedControl } from '../../../foundation/ui/choices';
import { clamp, getSignClass } from '../../../foundation/helpers';

export function renderMarketCard(title: string, tools: MarkupPart, content: MarkupPart, className = ''): Markup {
  return html`<section class="card ${className}"><div class="card-head mk-head"><h2 class="title">${title}</h2>${tools}</div>${content}</section>`;
}

/**
 * Renders the first card of a market page: its subject, the page's main figure in large type, a note and further
 * content.
 */
export function renderMainFigureCard(
  label: string,
  tools: MarkupPart,
  value: MarkupPart,
  note: MarkupPart,
  content: MarkupPart,
): Markup {
  return html`<section class="card"><div class="mk-label"><h2>${label}</h2>${tools}</div>
    <p class="mk-figure fig" data-fit="14">${value}</p>${note && html`<p class="mk-note">${note}</p>`}${content}</section>`;
}

export type LabelledFigure = readonly [label: string, figure: MarkupPart, note?: MarkupPart];

export function renderMarketFigures(figures: readonly LabelledFigure[]): Markup | false {
  const items = figures.map(
    ([label, value, note]) =>
      html`<div><dt>${label}</dt><dd class="num" data-fit="10">${value}</dd>${note && html`<dd class="hint">${note}</dd>`}</div>`,
  );
  return items.length > 0 && html`<dl class="mk-cells">${items}</dl>`;
}

export function renderBoldNumberColoredBySign(formattedNumber: string): Markup {
  return html`<b class="num ${getSignClass(getFormattedNumberSign(formattedNumber))}">${formattedNumber}</b>`;
}

export function renderChoiceButtons(
  setting: { offered: readonly (readonly [string, string])[]; now(): string },
  dataAttribute: string,
): Markup {
  return renderSegmentedControl(
    setting.offered.map(([code, label]) => [code, T(label)]),
    setting.now(),
    dataAttribute,
  );
}

/** Renders a bar that compares long and short positions. `longFraction` is the share of the long ones, from 0 to 1. */
export function renderLongShortBar(longFraction: number): Markup {
  return html`<span class="mix split"><i style="width:${(longFraction * 100).toFixed(1)}%"></i><i></i></span>`;
}

export function renderProgressBar(fraction: number): Markup {
  return html`<div class="mk-progress"><i style="width:${(clamp(fraction, 0, 1) * 100).toFixed(2)}%"></i></div>`;
}

/** Renders an icon button. A `count` above 0 is shown as a badge. */
export function renderToolButton(
  dataAttribute: string,
  iconName: string,
  label: string,
  isActive: boolean,
  count = 0,
): Markup {
  const badge = count > 0 && html`<span class="badge cnt">${count}</span>`;
  return html`<button type="button" class="icon-btn sm mk-tool" data-${dataAttribute} aria-pressed="${String(isActive)}" aria-label="${label}" title="${label}">${icon(iconName)}${badge}</button>`;
}

export function renderMarketWarning(text: string): Markup {
  return html`<p class="mk-warning">${icon('info')}<span>${text}</span></p>`;
}

/**
 * Renders a placeholder for missing data. The text is shown with an icon, or with a loading indicator if no icon is
 * given.
 */
export function renderEmptyOrLoadingState(text: string, iconName?: string, action?: MarkupPart): Markup {
  const state = iconName ? renderEmptyState(iconName, { text, more: action }) : renderLoadingState(text);
  return html`<div class="mk-absent" role="status">${state}</div>`;
}

export const renderOfflineNotice = (): Markup =>
  renderEmptyOrLoadingState(T('Нет связи с сервером. Данные появятся, когда связь будет.'), 'cloud');

export const renderSingleCard = (content: Markup): Markup =>
  html`<div class="win"><section class="card">${content}</section></div>`;

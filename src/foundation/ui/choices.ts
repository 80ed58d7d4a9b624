/**
 * Renders the controls for a choice: segmented controls, chips, switches, language buttons and the buttons of drop-down
 * lists.
 */
import { i18n, T } from '../i18n';
import { icon } from '../pictures/icon';
import { loadChineseFont } from '../text/fonts';
import { html, type Markup, type MarkupPart } from '../text/markup';
import type { MenuItem } from './menus/menus';
import './choices.css';

/**
 * An option of a segmented control or a row of chips. The label must already be translated; `icon` is the name of an
 * icon.
 */
export type ChoiceOption = readonly [value: string | number, label: MarkupPart, icon?: string];

function renderChoiceButtons(
  items: readonly ChoiceOption[],
  active: unknown,
  dataAttribute: string,
  className: string,
): Markup[] {
  return items.map(([value, label, name]) => {
    const isOn = value === active;
    return html`<button type="button" class="${className} ${isOn && 'active'}" aria-pressed="${String(isOn)}" data-${dataAttribute}="${value}">${name && icon(name)}${label}</button>`;
  });
}

export function renderSegmentedControl(items: readonly ChoiceOption[], active: unknown, dataAttribute: string): Markup {
  return html`<div class="seg" role="group">${renderChoiceButtons(items, active, dataAttribute, '')}</div>`;
}

export function renderChoiceChips(
  items: readonly ChoiceOption[],
  active: unknown,
  dataAttribute: string,
  className = '',
): Markup {
  return html`<div class="chips ${className}" role="group">${renderChoiceButtons(items, active, dataAttribute, 'chip')}</div>`;
}

/** Renders a switch. `label` is its name for screen readers. */
export function renderToggleSwitch(isOn: boolean, dataAttribute: string, label?: string): Markup {
  return html`<button type="button" class="toggle ${isOn && 'on'}" role="switch" aria-checked="${String(isOn)}" data-${dataAttribute} ${label && html`aria-label="${label}"`}></button>`;
}

/** Renders a switch with a title and a description, for a form. */
export function renderSwitchRow(isOn: boolean, dataAttribute: string, title: string, note?: string): Markup {
  return html`<div class="set"><span><b>${title}</b>${note && html`<small>${note}</small>`}</span>${renderToggleSwitch(isOn, dataAttribute, title)}</div>`;
}

/** Turns a switch on the page on or off. Returns whether the switch is on now. */
export function toggleSwitch(button: Element): boolean {
  const isOn = button.classList.toggle('on');
  button.setAttribute('aria-checked', String(isOn));
  return isOn;
}

/**
 * Renders the button of a drop-down list. The calling code must open the list with `openDropdownMenu` when the button
 * is clicked.
 */
export function renderDropdownButton(name: string, value: string, items: readonly MenuItem[]): Markup {
  const [key, label] = items.find(([key]) => key === value) ?? items[0] ?? ['', ''];
  return html`<button type="button" class="ui-pick" aria-haspopup="listbox" aria-expanded="false" data-uipick="${name}" data-value="${key}"><span>${label && T(label)}</span>${icon('chevD')}</button>`;
}

/**
 * Renders the button of the language menu. The calling code must open the menu with `openLanguageMenu` when the button
 * is clicked.
 */
export function renderLanguageButton(active: string, dataAttribute: string): Markup {
  const [code, name] = i18n.LANGS.find(([code]) => code === active) ?? i18n.LANGS[0] ?? ['', ''];
  return html`<button type="button" class="ui-pick lang-pick" aria-haspopup="listbox" aria-expanded="false" data-langpick="${dataAttribute}"><span class="lang-code">${code.toUpperCase()}</span><span lang="${code}">${name}</span>${icon('chevD')}</button>`;
}

/** Renders a button for each language. Each language is named in the language itself, such as "Deutsch". */
export function renderLanguageGrid(active: string, dataAttribute: string): Markup {
  void loadChineseFont();
  const buttons = i18n.LANGS.map(
    ([code, name]) =>
      html`<button type="button" class="${code === active && 'active'}" aria-pressed="${String(code === active)}" data-${dataAttribute}="${code}" lang="${code}">${name}</button>`,
  );
  return html`<div class="lang-grid" role="group">${buttons}</div>`;
}

/** The building blocks of settings pages. The search in the settings finds a row by its `key`. */
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { renderToggleSwitch } from '../../foundation/ui/choices';
import { renderDotSeparatedText } from '../../foundation/ui/dot-separated';
import './setting-rows.css';

export interface SettingRow {
  key?: string;
  /** An icon or image before the text. */
  lead?: MarkupPart;
  title: MarkupPart;
  note?: MarkupPart;
}

function renderKeyAttribute(key: string | undefined): MarkupPart {
  return key && html`data-key="${key}"`;
}

function renderSettingText({ lead, title, note }: SettingRow): Markup {
  return html`${lead}<span class="setting-t"><b>${title}</b>${note && html`<small>${renderDotSeparatedText([note])}</small>`}</span>`;
}

/** A row with a title, a note and a control. The control goes below the text when there is no room beside it. */
export function renderSettingRow(row: SettingRow, control?: MarkupPart): Markup {
  return html`<div class="setting" ${renderKeyAttribute(row.key)}>${renderSettingText(row)}${control && html`<div class="setting-c">${control}</div>`}</div>`;
}

/** `dataAttribute` is the name of the switch's data attribute without "data-". */
export function renderSettingSwitch(row: SettingRow & { title: string }, isOn: boolean, dataAttribute: string): Markup {
  return renderSettingRow(row, renderToggleSwitch(isOn, dataAttribute, row.title));
}

/** A clickable row that opens something. `actionAttribute` tells what, for example html`data-s="tour"`. */
export function renderClickableSettingRow(row: SettingRow, actionAttribute: Markup): Markup {
  return html`<button type="button" class="setting" ${renderKeyAttribute(row.key)} ${actionAttribute}>${renderSettingText(row)}${icon('chevR', 'setting-go')}</button>`;
}

/** A row of any content in full width. */
export function renderSettingContentRow(content: MarkupPart, searchKey?: string): Markup {
  return html`<div class="setting block" ${renderKeyAttribute(searchKey)}>${content}</div>`;
}

/** An icon with a background, for the start of a row. */
export function renderSettingIcon(name: string, isHighlighted = false): Markup {
  return html`<span class="setting-sign${isHighlighted && ' lit'}">${icon(name)}</span>`;
}

/** A card with rows. `beside` is shown after the card's title, for example a "?" button. */
export function renderSettingCard(
  header: { title?: string; key?: string; beside?: MarkupPart },
  rows: MarkupPart,
): Markup {
  const { title, key, beside } = header;
  return html`<section class="card settings" ${renderKeyAttribute(key)}>${title && html`<div class="card-head"><h2 class="title">${title}</h2>${beside}</div>`}${rows}</section>`;
}

/** The columns of a settings page, each with its cards. They stand side by side when there is room. */
export function renderSettingColumns(...columns: readonly (readonly MarkupPart[])[]): Markup {
  const windows = columns.filter((cards) => cards.some(Boolean)).map((cards) => html`<div class="win">${cards}</div>`);
  return html`<div class="setting-cols">${windows}</div>`;
}

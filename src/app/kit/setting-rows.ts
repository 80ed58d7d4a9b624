/** What a page of the settings is made of. A `key` is the name by which the settings' search finds a row. */
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { toggle } from '../../foundation/ui/choices';
import { renderDotSeparatedText } from '../../foundation/ui/dot-separated';
import './setting-rows.css';

export interface SettingRow {
  key?: string;
  /** A picture or a sign before the text. */
  lead?: MarkupPart;
  title: MarkupPart;
  note?: MarkupPart;
}

function keyed(key: string | undefined): MarkupPart {
  return key && html`data-key="${key}"`;
}

function words({ lead, title, note }: SettingRow): Markup {
  return html`${lead}<span class="setting-t"><b>${title}</b>${note && html`<small>${renderDotSeparatedText([note])}</small>`}</span>`;
}

/** What it is, what it does, and its control: beside the words, or under them where there is no room. */
export function settingRow(row: SettingRow, control?: MarkupPart): Markup {
  return html`<div class="setting" ${keyed(row.key)}>${words(row)}${control && html`<div class="setting-c">${control}</div>`}</div>`;
}

/** `attr`: the switch's own attribute, after "data-". */
export function settingSwitch(row: SettingRow & { title: string }, on: boolean, attr: string): Markup {
  return settingRow(row, toggle(on, attr, row.title));
}

/** A row that is pressed as a whole and leads on. `action` is its attribute: html`data-s="tour"`. */
export function settingLink(row: SettingRow, action: Markup): Markup {
  return html`<button type="button" class="setting" ${keyed(row.key)} ${action}>${words(row)}${icon('chevR', 'setting-go')}</button>`;
}

/** A row of free content, as wide as the pane: a field, tiles, a remark. */
export function settingContentRow(content: MarkupPart, key?: string): Markup {
  return html`<div class="setting block" ${keyed(key)}>${content}</div>`;
}

/** An icon on a small plate, as the lead of a row. */
export function settingIcon(name: string, lit = false): Markup {
  return html`<span class="setting-sign${lit && ' lit'}">${icon(name)}</span>`;
}

/** A pane of rows. `beside` stands after its title: a "?", a small action. */
export function settingCard(head: { title?: string; key?: string; beside?: MarkupPart }, rows: MarkupPart): Markup {
  const { title, key, beside } = head;
  return html`<section class="card settings" ${keyed(key)}>${title && html`<div class="card-head"><h2 class="title">${title}</h2>${beside}</div>`}${rows}</section>`;
}

/** The page: each column is one window of panes. They stand side by side where there is room. */
export function settingColumns(...columns: readonly (readonly MarkupPart[])[]): Markup {
  const windows = columns.filter((cards) => cards.some(Boolean)).map((cards) => html`<div class="win">${cards}</div>`);
  return html`<div class="setting-cols">${windows}</div>`;
}

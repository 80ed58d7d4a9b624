/** The markup of the favourites panel without prices, which are written into the rows separately. */
import { getQuoteName } from '../../app/quotes/quote-rows';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { logos } from '../../foundation/logos';
import { html, type Markup } from '../../foundation/text/markup';
import type { ColumnDefinition } from '../columns/column-widths';
import { type Favourite, type FavouriteGroup, getFavouriteColourCode } from './favourites-model';

export const FAVOURITE_COLUMNS: readonly ColumnDefinition[] = [
  { id: 'name', title: 'Инструмент', min: 78, fixed: true },
  { id: 'price', title: 'Посл. цена', w: 70, min: 44 },
  { id: 'chg', title: 'Изм., %', hint: 'Изменение за день, %', w: 56, min: 40 },
  { id: 'abs', title: 'Изм.', hint: 'Изменение за день в деньгах', w: 70, min: 44 },
];

const ROWS_PER_BLOCK = 20;

function renderIconButton(attribute: string, label: string, name: string): Markup {
  return html`<button type="button" class="wl-tool" data-${attribute} aria-label="${label}" title="${label}">${icon(name)}</button>`;
}

export function renderFavouritesPanelFrame(): Markup {
  return html`<div class="wl-tools"><span class="hint ell">${T('Перетаскивайте строки за ⠿')}</span>
      ${renderIconButton('wladd', T('Добавить инструмент'), 'plus')}${renderIconButton('wlnew', T('Создать раздел'), 'layers')}</div>
    <div class="wl-scroll"><div class="kc-list"><div class="kc-head"></div><div class="wl-groups"></div></div></div>`;
}

function renderFavouriteRow({ id, q, mark }: Favourite, cells: Markup): Markup {
  const title = getQuoteName(q);
  const tooltip = [title, q.sub2, q.sym].filter(Boolean).join(' · ');
  return html`<div class="wl-row ${mark && 'marked'}" draggable="true" data-witem="${id}" style="--wl-mark:${getFavouriteColourCode(mark) ?? 'transparent'}">
    <span class="wl-grip" title="${T('Перетащите, чтобы изменить порядок')}">⠿</span>
    <button type="button" class="wl-mark" data-wlmark aria-haspopup="menu" aria-label="${T('Цветная метка')}" title="${T('Цветная метка')}"></button>
    <button type="button" class="kc-row" data-wlopen title="${tooltip}"><span class="kc-name">${logos.badge(q)}<span><b class="ell">${title}</b><small class="ell">${q.sub2}</small></span></span>${cells}</button>
    ${renderIconButton('wlremove', T('Убрать из избранного'), 'close')}</div>`;
}

/**
 * Divides the rows into blocks. The browser skips blocks that aren't visible, and a new price causes a layout of only
 * one block.
 */
function renderRowBlocks(items: readonly Favourite[], cells: Markup): Markup[] {
  return Array.from({ length: Math.ceil(items.length / ROWS_PER_BLOCK) }, (_, i) => {
    const rows = items
      .slice(i * ROWS_PER_BLOCK, (i + 1) * ROWS_PER_BLOCK)
      .map((item) => renderFavouriteRow(item, cells));
    return html`<div class="wl-block" style="--rows:${rows.length}">${rows}</div>`;
  });
}

function renderGroup({ id, name, collapsed, items }: FavouriteGroup, cells: Markup): Markup {
  const addButton = html`<button type="button" class="wl-invite" data-wladd>${icon('plus')}${T('Добавьте инструмент в раздел')}</button>`;
  return html`<section class="wl-group ${collapsed && 'folded'}" data-wgroup="${id}"><div class="wl-head" draggable="true">
      <button type="button" class="wl-fold" data-wlfold aria-expanded="${String(!collapsed)}">${icon('chevD')}<b class="ell">${name}</b><small class="num">${items.length}</small></button>
      ${renderIconButton('wladd', T('Добавить инструмент'), 'plus')}${renderIconButton('wledit', T('Настроить раздел'), 'more')}</div>
    <div class="wl-rows">${items.length > 0 ? renderRowBlocks(items, cells) : addButton}</div></section>`;
}

export function renderFavouriteGroups(groups: readonly FavouriteGroup[], columns: readonly ColumnDefinition[]): Markup {
  if (groups.length === 0)
    return html`<p class="term-note">${T('Создайте раздел и добавьте любые инструменты для анализа. Покупать их не нужно.')}</p>`;
  const cells = html`${columns.slice(1).map(({ id }) => html`<span data-figure="${id}" style="width:var(--col-${id})"></span>`)}`;
  return html`${groups.map((group) => renderGroup(group, cells))}`;
}

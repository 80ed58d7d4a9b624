/** The sort order of the assets. It is chosen with chips on a phone, and with the table's headings on a computer. */
import { engine } from '../../../diary/engine';
import type { AssetRow } from '../../../diary/figures/asset-rows';
import type { Settings } from '../../../diary/settings';
import type { LiveView } from '../../../diary/types';
import type { ChoiceOption } from '../../../foundation/ui/choices';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { getDisplayCurrency } from '../../rates/display-currency';
import { saveDiaryLater } from '../../save';
import { state } from '../../state';
import { isWideScreen } from '../../wide';
import { toWholeCents, getDisplayCurrencySign } from '../format-money';
import { getHeldAssetRows } from '../today-change';
import { renderChoiceChips } from '../../../foundation/ui/choices';
import { areCategoriesEnabled } from '../../pages/tabs';
import { findClosestTarget } from '../../../foundation/ui/click-delegation';
import { scrollToHorizontalCenter } from '../../../foundation/ui/scroll-to-center';

export type AssetSort = Settings['sort'];

const DEFAULT_SORT: AssetSort = { key: 'value', dir: 'desc', group: false };

export function getAssetSort(): AssetSort {
  return { ...DEFAULT_SORT, ...engine.get()?.settings.sort };
}

/**
 * Returns the options of the buttons that sort the asset list on narrow screens. Wide screens show a table instead,
 * which can also be sorted by other columns, such as the name.
 */
export function listAssetSortOptions(): ChoiceOption[] {
  const c = getDisplayCurrencySign();
  return [
    ['value', T('Стоимость')],
    ['dayPct', T('Изм. за день, %')],
    ['dayAbs', T('Изм. в {c}', { c })],
    ['gainPct', T('С покупки, %')],
    ['gain', T('С покупки в {c}', { c })],
  ];
}

function renderGroupButton(on: boolean): Markup {
  const label = T('Группировать по категориям');
  return html`<button type="button" class="icon-btn sm ${on && 'on'}" data-group aria-pressed="${String(on)}" title="${label}" aria-label="${label}">${icon('layers')}</button>`;
}

/**
 * Renders the chips that change the sort order, and the button that groups the assets by category. A wide screen has no
 * chips, because a table is sorted by its headings.
 */
export function renderAssetSortBar(sort: AssetSort, { noGroup = false }: { noGroup?: boolean } = {}): Markup {
  const choices = !isWideScreen() && renderChoiceChips(listAssetSortOptions(), sort.key, 'sort');
  const group = !noGroup && areCategoriesEnabled() && renderGroupButton(sort.group);
  return choices || group ? html`<div class="sort-bar">${choices}${group}</div>` : html``;
}

/** Scrolls the chosen chip to the middle of its row. */
export function scrollToChosenSort(bar: Element | null | undefined): void {
  scrollToHorizontalCenter(bar?.querySelector('[data-sort].active'));
}

/** Choosing the same key again reverses the order. Names start in ascending order, figures in descending order. */
function changeSortKey(sort: AssetSort, key: string): AssetSort {
  if (key === sort.key) return { ...sort, dir: sort.dir === 'asc' ? 'desc' : 'asc' };
  return { ...sort, key, dir: key === 'name' ? 'asc' : 'desc' };
}

/**
 * Handles the clicks on the sort controls and headings in `root`. `redraw` is called after every change of the order.
 */
export function handleAssetSortClicks(root: HTMLElement, redraw: () => void): void {
  root.addEventListener('click', (event) => {
    const button = findClosestTarget(event, '[data-sort],[data-group]');
    const settings = engine.get()?.settings;
    if (!button || !settings) return;
    const sort = getAssetSort();
    const key = button.dataset['sort'];
    settings.sort = key === undefined ? { ...sort, group: !sort.group } : changeSortKey(sort, key);
    saveDiaryLater();
    redraw();
  });
}

/**
 * Returns the held assets, and those sold since the last close that contribute to today's change. So the rows add up to
 * the change of the whole portfolio.
 */
export function getAssetRowsIncludingSoldToday(live: LiveView): AssetRow[] {
  const sold = state.catchingUp
    ? []
    : engine.soldRows(live, getDisplayCurrency()).filter(({ dayAbs }) => toWholeCents(dayAbs));
  return [...getHeldAssetRows(live), ...sold];
}

/** The asset rows in the order that the user has chosen. */
export function listSortedAssetRows(live: LiveView, rows = getHeldAssetRows(live)): AssetRow[] {
  const { key, dir } = getAssetSort();
  return engine.sortRows(rows, key, dir);
}

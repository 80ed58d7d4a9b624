/** In which order the assets stand: chosen by chips on a phone, by the heads of the table on a computer. */
import { engine } from '../../../diary/engine';
import type { AssetRow } from '../../../diary/figures/asset-rows';
import type { Settings } from '../../../diary/settings';
import type { LiveView } from '../../../diary/types';
import type { ChoiceOption } from '../../../foundation/ui/choices';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { displayCur } from '../../rates/display-currency';
import { save } from '../../save';
import { state } from '../../state';
import { wide } from '../../wide';
import { toWholeCents, sym } from '../format-money';
import { getDisplayedAssetRows } from '../today-change';
import { chips } from '../../../foundation/ui/choices';
import { closestTarget } from '../../../foundation/ui/click-delegation';
import { scrollToCenter } from '../../../foundation/ui/scroll-to-center';

export type AssetSort = Settings['sort'];

const FIRST: AssetSort = { key: 'value', dir: 'desc', group: false };

export function getAssetSort(): AssetSort {
  return { ...FIRST, ...engine.get()?.settings.sort };
}

export function sorts(): ChoiceOption[] {
  const c = sym();
  return [
    ['value', T('Стоимость')],
    ['dayPct', T('Изм. за день, %')],
    ['dayAbs', T('Изм. в {c}', { c })],
    ['gainPct', T('С покупки, %')],
    ['gain', T('С покупки в {c}', { c })],
  ];
}

function groupButton(on: boolean): Markup {
  const label = T('Группировать по категориям');
  return html`<button type="button" class="icon-btn sm ${on && 'on'}" data-group aria-pressed="${String(on)}" title="${label}" aria-label="${label}">${icon('layers')}</button>`;
}

/** Empty where nothing is left to choose: a computer's table sorts by its heads. */
export function sortBar(sort: AssetSort, { noGroup = false }: { noGroup?: boolean } = {}): Markup {
  const choices = !wide() && chips(sorts(), sort.key, 'sort');
  const group = !noGroup && groupButton(sort.group);
  return choices || group ? html`<div class="sort-bar">${choices}${group}</div>` : html``;
}

/** Brings the chosen chip into the middle of its row. */
export function centerSort(bar: Element | null | undefined): void {
  scrollToCenter(bar?.querySelector('[data-sort].active'));
}

/** The same key again turns the order round; names begin with A, figures with the largest. */
function sortedBy(sort: AssetSort, key: string): AssetSort {
  if (key === sort.key) return { ...sort, dir: sort.dir === 'asc' ? 'desc' : 'asc' };
  return { ...sort, key, dir: key === 'name' ? 'asc' : 'desc' };
}

/** `redraw` follows every change of the order. */
export function bindSort(root: HTMLElement, redraw: () => void): void {
  root.addEventListener('click', (event) => {
    const button = closestTarget(event, '[data-sort],[data-group]');
    const settings = engine.get()?.settings;
    if (!button || !settings) return;
    const sort = getAssetSort();
    const key = button.dataset['sort'];
    settings.sort = key === undefined ? { ...sort, group: !sort.group } : sortedBy(sort, key);
    save();
    redraw();
  });
}

/** With what was sold out since the last close, so that the rows add up to the day. */
export function getAssetRowsWithSold(live: LiveView): AssetRow[] {
  const sold = state.catchingUp ? [] : engine.soldRows(live, displayCur()).filter(({ dayAbs }) => toWholeCents(dayAbs));
  return [...getDisplayedAssetRows(live), ...sold];
}

export function assetRowsSorted(live: LiveView, rows = getDisplayedAssetRows(live)): AssetRow[] {
  const { key, dir } = getAssetSort();
  return engine.sortRows(rows, key, dir);
}

/** In which order the assets stand: chosen by chips on a phone, by the heads of the table on a computer. */
import { engine } from '../../../diary/engine';
import type { AssetRow } from '../../../diary/figures/rows';
import type { Settings } from '../../../diary/settings';
import type { LiveView } from '../../../diary/types';
import type { Choice } from '../../../foundation/ui/choices';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { displayCur } from '../../rates/display-currency';
import { save } from '../../save';
import { state } from '../../state';
import { wide } from '../../wide';
import { cents, sym } from '../money-shown';
import { rowsShown } from '../today';
import { chips } from '../../../foundation/ui/choices';
import { closestTarget } from '../../../foundation/ui/click-delegation';
import { intoMiddle } from '../../../foundation/ui/into-middle';

export type Sort = Settings['sort'];

const FIRST: Sort = { key: 'value', dir: 'desc', group: false };

export function currentSort(): Sort {
  return { ...FIRST, ...engine.get()?.settings.sort };
}

export function sorts(): Choice[] {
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
export function sortBar(sort: Sort, { noGroup = false }: { noGroup?: boolean } = {}): Markup {
  const choices = !wide() && chips(sorts(), sort.key, 'sort');
  const group = !noGroup && groupButton(sort.group);
  return choices || group ? html`<div class="sort-bar">${choices}${group}</div>` : html``;
}

/** Brings the chosen chip into the middle of its row. */
export function centerSort(bar: Element | null | undefined): void {
  intoMiddle(bar?.querySelector('[data-sort].active'));
}

/** The same key again turns the order round; names begin with A, figures with the largest. */
function sortedBy(sort: Sort, key: string): Sort {
  if (key === sort.key) return { ...sort, dir: sort.dir === 'asc' ? 'desc' : 'asc' };
  return { ...sort, key, dir: key === 'name' ? 'asc' : 'desc' };
}

/** `redraw` follows every change of the order. */
export function bindSort(root: HTMLElement, redraw: () => void): void {
  root.addEventListener('click', (event) => {
    const button = closestTarget(event, '[data-sort],[data-group]');
    const settings = engine.get()?.settings;
    if (!button || !settings) return;
    const sort = currentSort();
    const key = button.dataset['sort'];
    settings.sort = key === undefined ? { ...sort, group: !sort.group } : sortedBy(sort, key);
    save();
    redraw();
  });
}

/** With what was sold out since the last close, so that the rows add up to the day. */
export function rowsOfDay(live: LiveView): AssetRow[] {
  const sold = state.catchingUp ? [] : engine.soldRows(live, displayCur()).filter(({ dayAbs }) => cents(dayAbs));
  return [...rowsShown(live), ...sold];
}

export function assetRowsSorted(live: LiveView, rows = rowsShown(live)): AssetRow[] {
  const { key, dir } = currentSort();
  return engine.sortRows(rows, key, dir);
}

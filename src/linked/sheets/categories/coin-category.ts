/** Lets the user choose the category of a coin in a linked portfolio. */
import { app } from '../../../app/app';
import { engine } from '../../../diary/engine';
import type { Asset } from '../../../diary/types';
import { promptForCategoryName } from '../../../forms/category/prompt-for-category-name';
import { translateWithMarkup, T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { api } from '../../api';
import { vibrate } from '../../../foundation/ui/elements';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { findClosestTarget } from '../../../foundation/ui/click-delegation';

export function renderChoiceRow(
  role: 'radio' | 'checkbox',
  value: string,
  isOn: boolean,
  title: string,
  note?: MarkupPart,
): Markup {
  return html`<button type="button" class="row pf" role="${role}" aria-checked="${String(isOn)}" data-tick="${value}"><i class="tick">${icon('check')}</i>
    <span><b class="row-t"><span class="ell">${title}</span></b>${note && html`<small class="row-s ell">${note}</small>`}</span></button>`;
}

export function findClickedChoiceRow(event: Event): HTMLElement | null {
  return findClosestTarget(event, '[data-tick]');
}

/** Moves the operations of all coins to the current categories of these coins, and saves the diary. */
export function recategorizeOperationsAndSave(successText: string): void {
  api.recat();
  engine.rebuild();
  void app.afterDataChange(successText);
}

/**
 * Renders the category of an asset with a button that changes it. Empty for stablecoins, in portfolios that aren't
 * linked, and while categories are turned off.
 */
export function renderAssetCategory(asset: Asset | null): Markup {
  if (!asset || !api.isApi() || engine.isStable(asset) || !app.categoriesOn()) return html``;
  return html`<p class="api-cat"><span class="ell">${translateWithMarkup('{a}: {b}', { a: T('Категория'), b: html`<b>${T(asset.cat || engine.fundName())}</b>` })}</span>
    <button type="button" class="btn sm" data-apicat="${asset.id}">${icon('layers')}${T('Изменить')}</button></p>`;
}

/**
 * Puts an asset into a category, which can also be given by a former name and is created if necessary. Returns whether
 * the asset's category has changed.
 */
export function changeAssetCategory(id: string, wanted: string): boolean {
  const asset = engine.asset(id);
  if (!asset || !wanted) return false;
  const { name } = engine.ensureCategory(wanted);
  if (asset.cat === name) return false;
  asset.cat = name;
  recategorizeOperationsAndSave(T('{t} — в категории «{c}»', { t: asset.ticker, c: T(name) }));
  return true;
}

/** Opens a sheet in which the user chooses the category of an asset. */
export function openAssetCategoryPicker(id: string, onDone?: () => void): void {
  const asset = engine.asset(id);
  if (!asset) return;
  const pick = (name?: string | null): void => {
    if (!name) return;
    sheet.close();
    changeAssetCategory(id, name);
    onDone?.();
  };
  const rows = engine.get()?.categories.map(({ name }) => renderChoiceRow('radio', name, name === asset.cat, T(name)));
  const sheet = openSheet({
    title: T('Категория {t}', { t: asset.ticker }),
    cls: 'au-sheet',
    stack: true,
    body: html`<div class="form"><div class="rows api-ticks" role="radiogroup">${rows}</div>
      <p class="hint">${T('Монета переходит в категорию вместе со своей историей; доллары и стейблкоины счёта остаются в фонде.')}</p></div>`,
    buttons: [
      {
        text: T('Новая категория'),
        icon: 'plus',
        onClick: () => void promptForCategoryName().then((name) => pick(name && engine.categoryCalled(name).name)),
      },
    ],
  });
  sheet.body.addEventListener('click', (event) => {
    const row = findClickedChoiceRow(event);
    if (row) vibrate();
    pick(row?.dataset['tick']);
  });
}

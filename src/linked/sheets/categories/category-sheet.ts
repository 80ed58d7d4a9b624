/** The sheet in which the user edits a category of a linked portfolio: its name, its colour and its coins. */
import { engine } from '../../../diary/engine';
import type { Asset } from '../../../diary/types';
import { renameCategoryOrShowError } from '../../../forms/category/rename-category-or-toast';
import { convertTypedToStoredCategoryName } from '../../../forms/category/rename-categories';
import { renderColorField } from '../../../forms/fields/color-field';
import { openCategoryDeletionSheet } from '../../../forms/removal/delete-category-sheet';
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import type { Sheet, SheetButton } from '../../../foundation/ui/sheets/sheets';
import { api } from '../../api';
import { recategorizeOperationsAndSave, findClickedChoiceRow, renderChoiceRow } from './coin-category';
import { vibrate, $$, $ } from '../../../foundation/ui/elements';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { toast } from '../../../foundation/ui/toasts';

interface CategoryDraft {
  color: string;
  /**
   * Whether each coin is selected for the category, by the coin's id. Coins that a sync adds while the sheet is open
   * are missing here and keep their category.
   */
  ticks: Map<string, boolean>;
}

/** Lists the account's coins except dollars and stablecoins, which always belong to the cash fund. */
function listCategorizedCoins(): Asset[] {
  return engine.activeAssets().filter((asset) => asset.api && !engine.isStable(asset));
}

function renderCoins(name: string): Markup {
  const home = api.homeCat();
  const rows = listCategorizedCoins().map(({ id, ticker, cat }) =>
    renderChoiceRow('checkbox', id, cat === name, ticker, cat !== name && T('сейчас в «{c}»', { c: T(cat) })),
  );
  const note =
    name === home
      ? T('Сюда попадают новые монеты счёта. Чтобы перенести монету, отметьте её в другой категории.')
      : T('Снятая отметка вернёт монету в «{c}».', { c: T(home ?? '') });
  return html`<h3 class="title">${T('Монеты счёта')}</h3>
    ${rows.length > 0 ? html`<div class="rows api-ticks">${rows}</div>` : html`<p class="sub">${T('Монет на счёте пока нет.')}</p>`}
    <p class="hint">${note}</p>`;
}

function saveCategory(sheet: Sheet, oldName: string, { color, ticks }: CategoryDraft): void {
  const category = engine.category(oldName);
  // The category is missing if it was renamed or deleted in another tab or on another device.
  if (!category) return sheet.close();
  const name = convertTypedToStoredCategoryName($<HTMLInputElement>('input', sheet.body)?.value ?? '', oldName);
  if (!name) return toast(T('Укажите название'), 'err');
  // The category is renamed before its other changes, so that nothing is changed if the name is taken.
  if (renameCategoryOrShowError(oldName, name) === null) return;
  category.color = color;
  const home = api.homeCat();
  for (const coin of listCategorizedCoins()) {
    if (ticks.get(coin.id)) coin.cat = name;
    else if (ticks.has(coin.id) && coin.cat === name && home) coin.cat = engine.ensureCategory(home).name;
  }
  sheet.close();
  recategorizeOperationsAndSave(T('Категория сохранена'));
}

/**
 * Opens the sheet in which the user edits a category of a linked portfolio. Returns undefined if there is no category
 * with this name.
 */
export function openLinkedCategorySheet(name: string): Sheet | undefined {
  const category = engine.category(name);
  if (!category) return undefined;
  const { fund, color } = category;
  const choices: CategoryDraft = {
    color,
    ticks: new Map(fund ? [] : listCategorizedCoins().map(({ id, cat }) => [id, cat === name])),
  };
  const remove: SheetButton = {
    text: T('Удалить'),
    cls: 'danger',
    icon: 'trash',
    onClick: (self) => openCategoryDeletionSheet(name, () => self.close()),
  };
  const sheet = openSheet({
    title: T('Категория «{c}»', { c: T(name) }),
    body: html`<div class="form"><label class="field"><span class="field-l">${T('Название')}</span><span class="in"><input autocomplete="off" value="${T(name)}"></span></label>
      ${renderColorField(color, color)}${fund ? html`<p class="hint">${T('Фонд — доллары и стейблкоины счёта.')}</p>` : renderCoins(name)}</div>`,
    buttons: [
      ...(fund || name === api.homeCat() ? [] : [remove]),
      { text: T('Сохранить'), cls: 'primary', icon: 'check', onClick: (self) => saveCategory(self, name, choices) },
    ],
  });
  sheet.body.addEventListener('click', (event) => {
    choices.color = (event.target as HTMLElement).dataset['color'] ?? choices.color;
    for (const swatch of $$('[data-color]', sheet.body))
      swatch.setAttribute('aria-pressed', String(swatch.dataset['color'] === choices.color));
    const row = findClickedChoiceRow(event);
    if (!row) return;
    const id = row.dataset['tick'] ?? '';
    const isOn = row.getAttribute('aria-checked') !== 'true';
    vibrate();
    choices.ticks.set(id, isOn);
    row.setAttribute('aria-checked', String(isOn));
  });
  return sheet;
}

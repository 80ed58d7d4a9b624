/** The sheet with the names, colours and planned shares of all categories, which are saved together. */
import { app } from '../../app/app';
import { pickCategoryColor } from '../../diary/document/categories';
import { engine } from '../../diary/engine';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import { findClosestTarget } from '../../foundation/ui/click-delegation';
import { T } from '../../foundation/i18n';
import { sanitizeColor } from '../../foundation/pictures/colors';
import { html, type Markup } from '../../foundation/text/markup';
import { refuseManualEntryIfLocked } from '../manual-entry';
import {
  convertTypedToStoredCategoryName,
  type CategoryRename,
  renameCategoriesOrGetDuplicate,
} from '../category/rename-categories';
import { type NumberField, NumberFields } from '../fields/number-field';
import { createNumberFormatter } from '../fields/number-format';
import { openCategoryDeletionSheet } from '../removal/delete-category-sheet';
import {
  renderPlanRowDeleteButton,
  isEmptyOrNonNegative,
  bindPlanRowDeleteButtons,
  renderPercentTotal,
} from './plan-controls';
import { toast } from '../../foundation/ui/toasts';
import { askText } from '../../foundation/ui/sheets/dialogs';
import { openSheet } from '../../foundation/ui/sheets/sheets';

interface CategoryRow {
  /** The stored name of the category; null for a new one. */
  storedName: string | null;
  label: string;
  color: string;
  /** The category's planned share of the portfolio, in per cent. */
  plan: NumberField;
}

const getCategoryName = ({ label, storedName: was }: CategoryRow): string =>
  convertTypedToStoredCategoryName(label, was);

/** Whether the category was deleted or renamed since the sheet was opened, for example in another tab. */
const isOutdated = ({ storedName: was }: CategoryRow): boolean => was !== null && !engine.category(was);

function renderRow({ storedName: was, label, color, plan }: CategoryRow, index: number): Markup {
  const stored = engine.category(was);
  const note = stored?.manual ? T('счёт на бирже') : stored?.fund && T('фонд стейблкоинов');
  return html`<li data-row="${plan.id}">
    <label class="plan-color" style="--c:${sanitizeColor(color)}"><input type="color" name="color" value="${sanitizeColor(color)}" aria-label="${T('Цвет')}"></label>
    <div class="in"><input name="label" value="${label}" autocomplete="off" aria-label="${T('Название')}"></div>
    ${plan.renderInput({ label: T('{a}: {b}', { a: T('План'), b: label }), unit: '%' })}${renderPlanRowDeleteButton(index)}${note && html`<p class="hint">${note}</p>`}</li>`;
}

/**
 * Saves all rows and returns null. If two categories would get the same name, nothing is saved, and that name is
 * returned.
 */
function saveRows(rows: readonly CategoryRow[]): string | null {
  const doc = requireOpenDiary();
  const names = rows.map(getCategoryName);
  const unlisted = doc.categories
    .map(({ name }) => name)
    .filter((name) => !rows.some(({ storedName: was }) => was === name));
  const duplicateName = [...names, ...unlisted].find((name, index, all) => all.indexOf(name) !== index);
  const taken =
    duplicateName ??
    renameCategoriesOrGetDuplicate(
      doc,
      rows.flatMap((row): CategoryRename[] => (row.storedName ? [[row.storedName, getCategoryName(row)]] : [])),
    );
  if (taken !== null) return taken;
  for (const row of rows) {
    const name = getCategoryName(row);
    const plan = (row.plan.value ?? 0) / 100;
    const isNew = !engine.category(name);
    Object.assign(engine.categoryCalled(name), { color: row.color }, (isNew || row.plan.isTouched) && { plan });
  }
  engine.rebuild();
  return null;
}

/**
 * Opens the sheet in which all categories are edited. The categories of a combined portfolio can't be changed, so a
 * message is shown instead.
 */
export function openCategoriesSheet(): void {
  if (refuseManualEntryIfLocked('cats')) return;
  const sheet = openSheet({
    title: T('Категории и план'),
    buttons: [
      { text: T('Добавить'), icon: 'plus', onClick: () => void addRow() },
      { text: T('Сохранить'), cls: 'primary', icon: 'check', onClick: save },
    ],
  });
  const numbers = new NumberFields(sheet.body, draw);
  const createRow = (was: string | null, label: string, color: string, plan: number): CategoryRow => ({
    storedName: was,
    label,
    color,
    plan: numbers.add(plan * 100, createNumberFormatter(1)),
  });
  let rows = requireOpenDiary().categories.map(({ name, color, plan }) => createRow(name, T(name), color, plan || 0));

  function draw(): void {
    const sum = renderPercentTotal(
      T('Сумма плана'),
      rows.map(({ plan }) => plan),
    );
    numbers.draw(
      html`<div class="form"><dl class="slip">${sum}</dl><ul class="plan-rows named">${rows.map(renderRow)}</ul></div>`,
    );
  }

  async function addRow(): Promise<void> {
    const label = (await askText(T('Новая категория'), T('Название')))?.trim();
    if (!label || sheet.closed) return;
    const row = createRow(null, label, pickCategoryColor(rows), 0);
    rows.push(row);
    draw();
    numbers.focus(row.plan);
  }

  function save(): void {
    if (rows.some(({ label }) => !label.trim())) return toast(T('Укажите название'), 'err');
    const invalidRow = rows.find(({ plan }) => !isEmptyOrNonNegative(plan));
    if (invalidRow) return numbers.refuse(invalidRow.plan, T('Укажите значение'));
    const taken = saveRows(rows.filter((row) => !isOutdated(row)));
    if (taken !== null) return toast(T('Категория «{c}» уже есть', { c: T(taken) }), 'err');
    sheet.close();
    void app.afterDataChange(T('Категории сохранены'));
  }

  bindPlanRowDeleteButtons(sheet.body, (index) => {
    const row = rows[index];
    const removeRow = (): void => {
      rows = rows.filter((one) => one !== row && !isOutdated(one));
      draw();
    };
    if (row?.storedName && engine.category(row.storedName)) openCategoryDeletionSheet(row.storedName, removeRow);
    else removeRow();
  });
  sheet.body.addEventListener('input', (event) => {
    const { name, value } = event.target as HTMLInputElement;
    const id = findClosestTarget(event, '[data-row]')?.dataset['row'];
    const row = rows.find(({ plan }) => plan.id === id);
    if (!row || (name !== 'label' && name !== 'color')) return;
    row[name] = value;
    draw();
  });
  draw();
}

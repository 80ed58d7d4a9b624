/** The sheet in which a category's name, colour, holdings and planned shares are edited. */
import { createAmounts } from '../../diary/document/computed-diary';
import { catAlias } from '../../diary/document/categories';
import { engine } from '../../diary/engine';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import type { Category } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { ignoreFailure } from '../../foundation/time/waiting';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { series } from '../../market/series';
import { assetForm } from '../asset/form';
import { isLinked, refuseManualEntry } from '../manual-entry';
import { renameOrToast } from '../category/rename';
import { resolveCategoryLabel } from '../category/rename-categories';
import { pxOf } from '../draft/market-price';
import { shortText } from '../draft/shortage';
import { FormFields } from '../fields/fields';
import { NEW_ASSET } from '../fields/select-options';
import { NumberFields } from '../fields/number-field';
import { decimals } from '../fields/number-format';
import { composition, diffSource } from '../holdings/compose';
import { getHoldingsInCategory } from '../holdings/moves';
import type { CategoryHolding } from '../holdings/write-off';
import { currentChangeContext, saveHoldingsChange } from '../holdings/save-change';
import { WatchedPrices } from '../operation/watch-prices';
import { deleteCategory } from '../removal/delete-category';
import { type CategoryDraft, renderCategoryFields } from './category-fields';
import { type CompositionRow, readCompositionRows } from './composition-rows';
import { bindDeleteButtons } from './pieces';
import { getCategoryPlan, saveCategoryPlan, toPercent } from './shares';
import { showAlert } from '../../foundation/ui/sheets/dialogs';
import { toast } from '../../foundation/ui/toasts';
import { $ } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';

class CategoryEditor {
  private readonly sheet: Sheet;
  private readonly draft: CategoryDraft;
  private readonly numbers: NumberFields;
  private readonly fields = new FormFields();
  private readonly watched = new WatchedPrices();
  private readonly name: string;

  constructor({ name, color }: Category) {
    this.name = name;
    const unsubscribe = QZ.on('live', () => this.draw());
    this.sheet = openSheet({
      title: T('Категория «{c}»', { c: T(name) }),
      buttons: [
        {
          text: T('Удалить'),
          cls: 'danger',
          icon: 'trash',
          onClick: (sheet) => deleteCategory(name, () => sheet.close()),
        },
        { text: T('Сохранить'), cls: 'primary', icon: 'check', onClick: () => this.save() },
      ],
      onClose: () => {
        unsubscribe();
        this.watched.stopWatching();
      },
    });
    const { body } = this.sheet;
    this.numbers = new NumberFields(body, () => this.draw());
    const opened = createAmounts(Object.fromEntries(this.held().map(({ id, q }) => [id, q])));
    this.draft = { label: T(name), color, ownColor: color, opened, rows: this.firstRows() };
    body.addEventListener('input', ({ target }) => this.take(target as HTMLInputElement));
    body.addEventListener('change', ({ target }) => target instanceof HTMLSelectElement && this.choose(target));
    body.addEventListener('click', ({ target }) => this.press(target as Element));
    bindDeleteButtons(body, (index) => {
      this.draft.rows.splice(index, 1);
      this.draw();
    });
    this.draw();
  }

  private row(asset: string, units = 0, share = 0): CompositionRow {
    return {
      asset,
      units: this.numbers.add(units > 0 ? units : null),
      share: this.numbers.add(share > 0 ? toPercent(share) : null, decimals(2)),
    };
  }

  /** Negative holdings aren't part of the composition and stay unchanged. */
  private held(): CategoryHolding[] {
    return getHoldingsInCategory(engine.allocNow(), this.name).filter(({ q }) => q > 0);
  }

  /** One row for each held asset, the most valuable first, followed by assets that are only planned. */
  private firstRows(): CompositionRow[] {
    const held = this.held().toSorted((a, b) => b.q * pxOf(b.id) - a.q * pxOf(a.id));
    const plan = getCategoryPlan(requireOpenDiary(), this.name, held);
    const planned = Object.entries(plan).filter(([id, share]) => share > 0 && !held.some((part) => part.id === id));
    return [
      ...held.map(({ id, q }) => this.row(id, q, plan[id])),
      ...planned.map(([id, share]) => this.row(id, 0, share)),
    ];
  }

  private draw(): void {
    this.watched.show(this.draft.rows.map(({ asset }) => asset));
    this.numbers.draw(renderCategoryFields(this.draft, this.fields));
    this.fields.write(this.sheet.body);
  }

  private take({ dataset, value }: HTMLInputElement): void {
    if (dataset['f'] === 'label') this.draft.label = value;
  }

  private choose({ dataset, value }: HTMLSelectElement): void {
    const row = this.draft.rows.find(({ units }) => units.id === dataset['f']);
    if (!row) return;
    const take = (id: string): void => {
      row.asset = id;
      this.draw();
    };
    take(value === NEW_ASSET ? row.asset : value);
    if (value === NEW_ASSET) assetForm(null, ({ id }) => take(id), { cat: this.name, noPosition: true });
  }

  private press(clicked: Element): void {
    const { color, add } = clicked.closest('button')?.dataset ?? {};
    if (add !== undefined) this.addRow();
    if (!color) return;
    this.draft.color = color;
    this.draw();
  }

  private addRow(): void {
    const { rows } = this.draft;
    const row = this.row(engine.activeAssets().find(({ id }) => !rows.some(({ asset }) => asset === id))?.id ?? '');
    rows.push(row);
    this.draw();
    const list = $(`[data-f="${row.units.id}"]`, this.sheet.body);
    list?.scrollIntoView({ block: 'center' });
    if (!row.asset) list?.focus();
  }

  /** Closes the sheet, because the category was renamed or deleted elsewhere. A renamed category is opened again. */
  private leave(): void {
    this.sheet.close();
    const renamed = catAlias(requireOpenDiary(), this.name);
    if (engine.category(renamed)) categoryEditor(renamed);
    else toast(T('Категория удалена'), 'err');
  }

  private save(): void {
    const { label, color, opened, rows } = this.draft;
    const category = engine.category(this.name);
    if (!category) return this.leave();
    const name = resolveCategoryLabel(label, this.name);
    if (!name) return toast(T('Укажите название'), 'err');
    const result = readCompositionRows(rows, opened, pxOf);
    if ('field' in result) return this.numbers.refuse(result.field, result.text);
    const change = composition(currentChangeContext(), category, result.changed);
    if ('short' in change) return void showAlert(T('Операция недоступна'), shortText(change.short, engine.fundName()));

    const source = diffSource(category);
    if (renameOrToast(this.name, name) === null) return;
    Object.assign(category, { color, diffSource: source });
    saveCategoryPlan(requireOpenDiary(), name, result.shares);
    saveHoldingsChange(
      { ...change, ops: change.ops.map((op) => ({ ...op, cat: name })) },
      this.sheet,
      T('Категория сохранена'),
    );
    if (change.ops.length > 0) ignoreFailure(series.ensureHourly());
  }
}

export function categoryEditor(categoryName: string): void {
  if (isLinked()) return void QZ.apiui?.catSheet(categoryName);
  const category = engine.category(categoryName);
  if (!refuseManualEntry() && category) void new CategoryEditor(category);
}

/** The sheet in which a category's name, colour, holdings and planned shares are edited. */
import { createAmounts } from '../../diary/document/computed-diary';
import { getCurrentCategoryName } from '../../diary/document/categories';
import { engine } from '../../diary/engine';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import type { Category } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { ignoreFailure } from '../../foundation/time/waiting';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { series } from '../../market/series';
import { openAssetForm } from '../asset/asset-form';
import { isFilledFromLinkedAccount, refuseManualEntryIfLocked } from '../manual-entry';
import { renameCategoryOrShowError } from '../category/rename-category-or-toast';
import { convertTypedToStoredCategoryName } from '../category/rename-categories';
import { getLastKnownPriceOrZero } from '../draft/market-price';
import { describeShortage, type Shortage } from '../draft/shortage';
import { FormFields } from '../fields/form-fields';
import { NEW_ASSET_OPTION } from '../fields/select-options';
import { NumberFields } from '../fields/number-field';
import { createNumberFormatter } from '../fields/number-format';
import { prepareCompositionChange, getCompositionDifferenceSource } from '../holdings/category-composition';
import { getHoldingsInCategory } from '../holdings/moves';
import type { CategoryHolding } from '../holdings/write-off';
import { getCurrentChangeContext, saveHoldingsChange } from '../holdings/save-change';
import { AssetPricePoller } from '../operation/asset-price-watcher';
import { openCategoryDeletionSheet } from '../removal/delete-category-sheet';
import { type CategoryDraft, renderCategoryFields } from './category-fields';
import { type CompositionRow, readCompositionRows } from './composition-rows';
import { bindPlanRowDeleteButtons } from './plan-controls';
import {
  getPlannedAssetWeightsInCategory,
  setPlannedAssetWeightsInCategory,
  convertWeightToPercent,
} from './category-plan';
import { showMessageDialog } from '../../foundation/ui/sheets/dialogs';
import { toast } from '../../foundation/ui/toasts';
import { $ } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';

class CategoryEditor {
  private readonly sheet: Sheet;
  private readonly draft: CategoryDraft;
  private readonly numberFields: NumberFields;
  private readonly fields = new FormFields();
  private readonly priceWatcher = new AssetPricePoller();
  private readonly categoryName: string;

  constructor({ name, color }: Category) {
    this.categoryName = name;
    const unsubscribe = on('live', () => this.draw());
    this.sheet = openSheet({
      title: T('Категория «{c}»', { c: T(name) }),
      buttons: [
        {
          text: T('Удалить'),
          cls: 'danger',
          icon: 'trash',
          onClick: (sheet) => openCategoryDeletionSheet(name, () => sheet.close()),
        },
        { text: T('Сохранить'), cls: 'primary', icon: 'check', onClick: () => this.save() },
      ],
      onClose: () => {
        unsubscribe();
        this.priceWatcher.stopWatching();
      },
    });
    const { body } = this.sheet;
    this.numberFields = new NumberFields(body, () => this.draw());
    const opened = createAmounts(Object.fromEntries(this.listHoldings().map(({ id, q }) => [id, q])));
    this.draft = { label: T(name), color, ownColor: color, initialUnits: opened, rows: this.createInitialRows() };
    body.addEventListener('input', ({ target }) => this.handleInput(target as HTMLInputElement));
    body.addEventListener('change', ({ target }) => target instanceof HTMLSelectElement && this.selectAsset(target));
    body.addEventListener('click', ({ target }) => this.handleClick(target as Element));
    bindPlanRowDeleteButtons(body, (index) => {
      this.draft.rows.splice(index, 1);
      this.draw();
    });
    this.draw();
  }

  private createRow(asset: string, units = 0, share = 0): CompositionRow {
    return {
      asset,
      units: this.numberFields.add(units > 0 ? units : null),
      share: this.numberFields.add(share > 0 ? convertWeightToPercent(share) : null, createNumberFormatter(2)),
    };
  }

  /**
   * Returns the assets that the category holds. Assets with a negative quantity (debts) are left out, because the sheet
   * doesn't change them.
   */
  private listHoldings(): CategoryHolding[] {
    return getHoldingsInCategory(engine.allocNow(), this.categoryName).filter(({ q }) => q > 0);
  }

  /** One row for each held asset, the most valuable first, followed by assets that are only planned. */
  private createInitialRows(): CompositionRow[] {
    const held = this.listHoldings().toSorted(
      (a, b) => b.q * getLastKnownPriceOrZero(b.id) - a.q * getLastKnownPriceOrZero(a.id),
    );
    const plan = getPlannedAssetWeightsInCategory(requireOpenDiary(), this.categoryName, held);
    const planned = Object.entries(plan).filter(([id, share]) => share > 0 && !held.some((part) => part.id === id));
    return [
      ...held.map(({ id, q }) => this.createRow(id, q, plan[id])),
      ...planned.map(([id, share]) => this.createRow(id, 0, share)),
    ];
  }

  private draw(): void {
    this.priceWatcher.watchAssets(this.draft.rows.map(({ asset }) => asset));
    this.numberFields.draw(renderCategoryFields(this.draft, this.fields));
    this.fields.writeValues(this.sheet.body);
  }

  private handleInput({ dataset, value }: HTMLInputElement): void {
    if (dataset['f'] === 'label') this.draft.label = value;
  }

  private selectAsset({ dataset, value }: HTMLSelectElement): void {
    const row = this.draft.rows.find(({ units }) => units.id === dataset['f']);
    if (!row) return;
    const take = (id: string): void => {
      row.asset = id;
      this.draw();
    };
    take(value === NEW_ASSET_OPTION ? row.asset : value);
    if (value === NEW_ASSET_OPTION)
      openAssetForm(null, ({ id }) => take(id), { cat: this.categoryName, noPosition: true });
  }

  private handleClick(clicked: Element): void {
    const { color, add } = clicked.closest('button')?.dataset ?? {};
    if (add !== undefined) this.addRow();
    if (!color) return;
    this.draft.color = color;
    this.draw();
  }

  private addRow(): void {
    const { rows } = this.draft;
    const row = this.createRow(
      engine.activeAssets().find(({ id }) => !rows.some(({ asset }) => asset === id))?.id ?? '',
    );
    rows.push(row);
    this.draw();
    const list = $(`[data-f="${row.units.id}"]`, this.sheet.body);
    list?.scrollIntoView({ block: 'center' });
    if (!row.asset) list?.focus();
  }

  /** Closes the sheet, because the category was renamed or deleted elsewhere. A renamed category is opened again. */
  private closeOutdated(): void {
    this.sheet.close();
    const renamed = getCurrentCategoryName(requireOpenDiary(), this.categoryName);
    if (engine.category(renamed)) openCategoryEditor(renamed);
    else toast(T('Категория удалена'), 'err');
  }

  /** Saves the category. Unless `source` tells where a difference in value comes from, this depends on the category. */
  private save(source?: Category['diffSource']): void {
    const { label, color, initialUnits: opened, rows } = this.draft;
    const category = engine.category(this.categoryName);
    if (!category) return this.closeOutdated();
    const name = convertTypedToStoredCategoryName(label, this.categoryName);
    if (!name) return toast(T('Укажите название'), 'err');
    const result = readCompositionRows(rows, opened, getLastKnownPriceOrZero);
    if ('field' in result) return this.numberFields.refuse(result.field, result.text);
    const change = prepareCompositionChange(getCurrentChangeContext(), category, result.changed, source);
    if ('short' in change) return this.offerMoneyFromOutside(change.short);

    const diffSource = getCompositionDifferenceSource(category);
    if (renameCategoryOrShowError(this.categoryName, name) === null) return;
    Object.assign(category, { color, diffSource });
    setPlannedAssetWeightsInCategory(requireOpenDiary(), name, result.shares);
    saveHoldingsChange(
      { ...change, ops: change.ops.map((op) => ({ ...op, cat: name })) },
      this.sheet,
      T('Категория сохранена'),
    );
    if (change.ops.length > 0) ignoreFailure(series.ensureHourly());
  }

  /** Tells the user that the cash fund can't pay for the added units, and offers to save them as a deposit instead. */
  private offerMoneyFromOutside(short: Shortage): void {
    const saveAsDeposit = (dialog: Sheet): void => {
      dialog.close();
      if (!this.sheet.closed) this.save('ext');
    };
    void showMessageDialog(T('Операция недоступна'), describeShortage(short, engine.fundName()), 'OK', [
      { text: T('Пополнение портфеля'), onClick: saveAsDeposit },
    ]);
  }
}

/**
 * Opens the sheet for one category. In a portfolio that is filled from an exchange account or a wallet, this sheet has
 * no quantities: the user changes the category's name and colour, and chooses its coins.
 */
export function openCategoryEditor(categoryName: string): void {
  if (isFilledFromLinkedAccount()) return void QZ.apiui?.catSheet(categoryName);
  const category = engine.category(categoryName);
  if (!refuseManualEntryIfLocked() && category) void new CategoryEditor(category);
}

import { engine } from '../../diary/engine';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { refuseManualEntryIfLocked } from '../manual-entry';
import { isPositiveAmount } from '../draft/operation-draft';
import { snapQuantityToBalance } from '../draft/final-amounts';
import { NumberFields } from '../fields/number-field';
import { prepareMoveToCategory } from '../holdings/moves';
import { getCurrentChangeContext, saveHoldingsChange } from '../holdings/save-change';
import {
  readDestinationCategory,
  findAssignedCategoryOfAsset,
  renderDestinationCategoryField,
  getDefaultDestinationCategory,
} from './destination-category';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { toast } from '../../foundation/ui/toasts';
import { formatQuantity } from '../../foundation/text/numbers';

/** Opens the sheet for moving units of an asset out of `category`. Shows an error if there is no other category. */
export function openMoveAssetSheet(category: string, assetId: string): void {
  const asset = engine.asset(assetId);
  if (refuseManualEntryIfLocked('cats') || !asset) return;
  const target = findAssignedCategoryOfAsset(assetId, category) ?? getDefaultDestinationCategory(category);
  if (target === undefined) toast(T('Выберите две разные категории'), 'err');
  else openSheetWithTarget(category, assetId, asset.ticker, target);
}

function openSheetWithTarget(category: string, assetId: string, t: string, defaultTarget: string): void {
  const c = T(category);
  const held = engine.catQty(category, assetId);
  const q = formatQuantity(held);
  const sheet = openSheet({
    title: T('Перенести {t} из «{c}»', { t, c }),
    cls: 'confirm-sheet',
    buttons: [{ text: T('Перенести'), cls: 'primary', icon: 'check', onClick: save }],
  });
  const numbers = new NumberFields(sheet.body, draw);
  const units = numbers.add(held);

  function draw(): void {
    const note = T(
      'Перенос между категориями не меняет стоимость портфеля и доходность. Отменить — удалить операцию в «Операциях».',
    );
    numbers.draw(html`<div class="form">${renderDestinationCategoryField(T('В категорию'), category, defaultTarget)}
      ${units.field({ label: T('Количество'), hint: T('есть {q}', { q }), unit: t })}<p class="hint">${note}</p></div>`);
  }

  function save(): void {
    if (!isPositiveAmount(units.value)) return numbers.refuse(units, T('Укажите количество'));
    const moved = snapQuantityToBalance(units.value, held);
    if (moved > held + UNIT_EPSILON) return numbers.refuse(units, T('В «{c}» только {q} {t}', { c, q, t }));
    const target = readDestinationCategory(sheet.body, defaultTarget);
    const change = prepareMoveToCategory(getCurrentChangeContext(), { cat: category, id: assetId, q: moved }, target);
    saveHoldingsChange(change, sheet, T('{t} перенесён в «{c}»', { t, c: T(target) }));
  }

  draw();
}

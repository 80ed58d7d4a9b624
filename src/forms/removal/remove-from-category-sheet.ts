/**
 * The sheet that removes an asset from a category: the asset is moved to the category that is assigned to it, or
 * withdrawn from the portfolio.
 */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import type { SheetButton } from '../../foundation/ui/sheets/sheets';
import { isFilledFromLinkedAccount, refuseManualEntryIfLocked } from '../manual-entry';
import { getLastKnownPriceOrZero } from '../draft/market-price';
import { getAssetTickerOrId } from '../draft/asset-ticker';
import { prepareAssetWriteOff, prepareMoveToCategory } from '../holdings/moves';
import { getCurrentChangeContext, saveHoldingsChange } from '../holdings/save-change';
import { hasNonZeroUnits, type CategoryHolding } from '../holdings/write-off';
import { renderLabelAndValue, formatUnitsWithTicker, formatValueOrDash } from './holdings-list';
import { openMoveAssetSheet } from './move-asset-sheet';
import { findAssignedCategoryOfAsset } from './destination-category';
import { openSheet } from '../../foundation/ui/sheets/sheets';

function createWriteOffButton({ cat, id }: CategoryHolding): SheetButton {
  const done = T('{t} удалён из портфеля', { t: getAssetTickerOrId(id) });
  return {
    text: T('Удалить из портфеля'),
    cls: 'danger',
    icon: 'trash',
    onClick: (sheet) => saveHoldingsChange(prepareAssetWriteOff(getCurrentChangeContext(), cat, id), sheet, done),
  };
}

function createMoveButton(holding: CategoryHolding, ownCategory: string): SheetButton {
  const note = T('Убрано из «{c}»', { c: T(holding.cat) });
  const done = T('{t} перенесён в «{c}»', { t: getAssetTickerOrId(holding.id), c: T(ownCategory) });
  return {
    text: T('Перенести в «{c}»', { c: T(ownCategory) }),
    cls: 'primary',
    icon: 'swap',
    onClick: (sheet) =>
      saveHoldingsChange(prepareMoveToCategory(getCurrentChangeContext(), holding, ownCategory, note), sheet, done),
  };
}

/**
 * Opens the sheet for removing all units of an asset from a category. Does nothing if the category holds none. If a
 * linked account fills the portfolio and no other category is assigned to the asset, the sheet for moving units opens
 * instead.
 */
export function openRemoveFromCategorySheet(category: string, assetId: string): void {
  const holding = { cat: category, id: assetId, q: engine.catQty(category, assetId) };
  if (refuseManualEntryIfLocked('cats') || !engine.asset(assetId) || !hasNonZeroUnits(holding)) return;
  const ownCategory = findAssignedCategoryOfAsset(assetId, category);
  const canWriteOff = !isFilledFromLinkedAccount();
  if (!ownCategory && !canWriteOff) return openMoveAssetSheet(category, assetId);

  const explanations = [
    ownCategory && T('«Перенести» вернёт актив в «{c}» — итог портфеля не изменится.', { c: T(ownCategory) }),
    canWriteOff &&
      T(
        '«Удалить из портфеля» спишет его как вывод — доходность не изменится. Отменить можно, удалив операцию в журнале.',
      ),
  ];
  const lines = [
    renderLabelAndValue(T('Количество'), formatUnitsWithTicker(assetId, holding.q)),
    renderLabelAndValue(T('Стоимость'), formatValueOrDash(holding.q, getLastKnownPriceOrZero(assetId), 'USD')),
  ];
  openSheet({
    title: T('Убрать {t} из «{c}»', { t: getAssetTickerOrId(assetId), c: T(category) }),
    cls: 'confirm-sheet',
    stack: true,
    body: html`<div class="form"><dl class="slip">${lines}</dl>${explanations.map((way) => way && html`<p class="hint">${way}</p>`)}</div>`,
    buttons: [
      ...(canWriteOff ? [createWriteOffButton(holding)] : []),
      ...(ownCategory ? [createMoveButton(holding, ownCategory)] : []),
    ],
  });
}

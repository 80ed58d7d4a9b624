/** The sheet that removes an asset from a category: either to the asset's own category, or out of the portfolio. */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import type { SheetButton } from '../../foundation/ui/sheets/sheets';
import { isLinked, refuseManualEntry } from '../manual-entry';
import { pxOf } from '../draft/market-price';
import { tickerOf } from '../draft/tickers';
import { prepareAssetWriteOff, prepareMove } from '../holdings/moves';
import { currentChangeContext, saveHoldingsChange } from '../holdings/save-change';
import { isAboveDust, type CategoryHolding } from '../holdings/write-off';
import { line, unitsText, valueText } from './held-list';
import { moveAsset } from './move-asset';
import { findOtherHomeCategory } from './targets';
import { openSheet } from '../../foundation/ui/sheets/sheets';

function dropButton({ cat, id }: CategoryHolding): SheetButton {
  const done = T('{t} удалён из портфеля', { t: tickerOf(id) });
  return {
    text: T('Удалить из портфеля'),
    cls: 'danger',
    icon: 'trash',
    onClick: (sheet) => saveHoldingsChange(prepareAssetWriteOff(currentChangeContext(), cat, id), sheet, done),
  };
}

function homeButton(holding: CategoryHolding, ownCategory: string): SheetButton {
  const note = T('Убрано из «{c}»', { c: T(holding.cat) });
  const done = T('{t} перенесён в «{c}»', { t: tickerOf(holding.id), c: T(ownCategory) });
  return {
    text: T('Перенести в «{c}»', { c: T(ownCategory) }),
    cls: 'primary',
    icon: 'swap',
    onClick: (sheet) =>
      saveHoldingsChange(prepareMove(currentChangeContext(), holding, ownCategory, note), sheet, done),
  };
}

export function removeFromCat(category: string, assetId: string): void {
  const holding = { cat: category, id: assetId, q: engine.catQty(category, assetId) };
  if (refuseManualEntry('cats') || !engine.asset(assetId) || !isAboveDust(holding)) return;
  const ownCategory = findOtherHomeCategory(assetId, category);
  const canWriteOff = !isLinked();
  if (!ownCategory && !canWriteOff) return moveAsset(category, assetId);

  const explanations = [
    ownCategory && T('«Перенести» вернёт актив в «{c}» — итог портфеля не изменится.', { c: T(ownCategory) }),
    canWriteOff &&
      T(
        '«Удалить из портфеля» спишет его как вывод — доходность не изменится. Отменить можно, удалив операцию в журнале.',
      ),
  ];
  const lines = [
    line(T('Количество'), unitsText(assetId, holding.q)),
    line(T('Стоимость'), valueText(holding.q, pxOf(assetId), 'USD')),
  ];
  openSheet({
    title: T('Убрать {t} из «{c}»', { t: tickerOf(assetId), c: T(category) }),
    cls: 'confirm-sheet',
    stack: true,
    body: html`<div class="form"><dl class="slip">${lines}</dl>${explanations.map((way) => way && html`<p class="hint">${way}</p>`)}</div>`,
    buttons: [
      ...(canWriteOff ? [dropButton(holding)] : []),
      ...(ownCategory ? [homeButton(holding, ownCategory)] : []),
    ],
  });
}

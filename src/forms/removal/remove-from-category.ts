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

function homeButton(part: CategoryHolding, home: string): SheetButton {
  const note = T('Убрано из «{c}»', { c: T(part.cat) });
  const done = T('{t} перенесён в «{c}»', { t: tickerOf(part.id), c: T(home) });
  return {
    text: T('Перенести в «{c}»', { c: T(home) }),
    cls: 'primary',
    icon: 'swap',
    onClick: (sheet) => saveHoldingsChange(prepareMove(currentChangeContext(), part, home, note), sheet, done),
  };
}

export function removeFromCat(cat: string, id: string): void {
  const part = { cat, id, q: engine.catQty(cat, id) };
  if (refuseManualEntry('cats') || !engine.asset(id) || !isAboveDust(part)) return;
  const home = findOtherHomeCategory(id, cat);
  const mayLeave = !isLinked();
  if (!home && !mayLeave) return moveAsset(cat, id);

  const ways = [
    home && T('«Перенести» вернёт актив в «{c}» — итог портфеля не изменится.', { c: T(home) }),
    mayLeave &&
      T(
        '«Удалить из портфеля» спишет его как вывод — доходность не изменится. Отменить можно, удалив операцию в журнале.',
      ),
  ];
  const lines = [
    line(T('Количество'), unitsText(id, part.q)),
    line(T('Стоимость'), valueText(part.q, pxOf(id), 'USD')),
  ];
  openSheet({
    title: T('Убрать {t} из «{c}»', { t: tickerOf(id), c: T(cat) }),
    cls: 'confirm-sheet',
    stack: true,
    body: html`<div class="form"><dl class="slip">${lines}</dl>${ways.map((way) => way && html`<p class="hint">${way}</p>`)}</div>`,
    buttons: [...(mayLeave ? [dropButton(part)] : []), ...(home ? [homeButton(part, home)] : [])],
  });
}

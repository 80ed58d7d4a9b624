import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import type { Sheet, SheetButton } from '../../foundation/ui/sheets/sheets';
import { refuseManualEntryIfLocked } from '../manual-entry';
import { getBuiltinStablecoinTicker, listMissingStablecoinOptions } from '../draft/built-in-stablecoins';
import { getLastKnownPriceOrZero } from '../draft/market-price';
import { prepareAssetDeletionOrArchiving, hasAssetHistory } from '../holdings/asset-deletion';
import { getCategoryHoldingsOfAsset } from '../holdings/moves';
import { getCurrentChangeContext, saveHoldingsChange } from '../holdings/save-change';
import { openOperationEditor } from '../operation/operation-form';
import { formatValueOrDash } from './holdings-list';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { sum } from '../../foundation/lists';
import { formatQuantity } from '../../foundation/text/numbers';

function createConvertButton(asset: Asset, qty: number, closeAssetSheet?: () => void): SheetButton {
  const toAsset =
    listMissingStablecoinOptions().find((value) => getBuiltinStablecoinTicker(value) === 'USDT') ?? 'USDT';
  return {
    text: T('Конвертировать'),
    cls: 'primary',
    icon: 'swap',
    onClick(sheet) {
      sheet.close();
      closeAssetSheet?.();
      // A conversion takes units from only one category.
      const [largest] = getCategoryHoldingsOfAsset(engine.allocNow(), asset.id).toSorted((a, b) => b.q - a.q);
      openOperationEditor('transfer', null, {
        asset: asset.id,
        ...(app.categoriesOn() && largest ? { cat: largest.cat, qty: largest.q } : { qty }),
        ...(!engine.isStable(asset) && { toAsset }),
      });
    },
  };
}

function renderFundsWarning({ id, ticker: t }: Asset, heldUnits: number): Markup {
  const warning = T(
    'На счёте {q} {t} ≈ {v}. Сначала переведите средства — например, конвертируйте в другой актив. Иначе они будут удалены вместе с активом.',
    { q: formatQuantity(heldUnits), t, v: formatValueOrDash(heldUnits, getLastKnownPriceOrZero(id)) },
  );
  return html`<div class="form"><p class="warnbox">${icon('info')}${warning}</p>
    <p class="hint">${T('Удаление со средствами записывается как вывод из портфеля — доходность не изменится.')}</p></div>`;
}

function renderRecordNote({ id, ticker: t }: Asset): Markup {
  const fate = hasAssetHistory(getCurrentChangeContext().doc, id)
    ? T('{t} уйдёт в архив: из списков пропадёт, история и прошлые операции сохранятся.', { t })
    : T('{t} будет удалён.', { t });
  return html`<p class="sub">${fate}</p>`;
}

/**
 * Asks for confirmation and deletes the asset. Units that are still held are recorded as a withdrawal. An asset with a
 * history is archived instead of deleted. `closeAssetSheet` closes the sheet below, whose figures are no longer right
 * after the deletion or a conversion.
 */
export function openAssetDeletionSheet(assetId: string, closeAssetSheet?: () => void): void {
  const asset = engine.asset(assetId);
  if (refuseManualEntryIfLocked() || !asset) return;
  const t = asset.ticker;
  const heldUnits = sum(Object.values(engine.allocNow()), ({ a }) => Math.max(0, a[assetId] ?? 0));

  function deleteAndClose(sheet: Sheet): void {
    const change = prepareAssetDeletionOrArchiving(getCurrentChangeContext(), assetId);
    const withFunds = change.ops.some(({ type }) => type === 'withdraw');
    saveHoldingsChange(
      change,
      sheet,
      T('Актив {t} удалён', { t }) + (withFunds ? ` — ${T('вместе со средствами')}` : ''),
    );
    closeAssetSheet?.();
  }

  const remove = { cls: 'danger', icon: 'trash', onClick: deleteAndClose };
  openSheet({
    title: T('Удалить {t}?', { t }),
    cls: 'confirm-sheet',
    stack: true,
    body: heldUnits > UNIT_EPSILON ? renderFundsWarning(asset, heldUnits) : renderRecordNote(asset),
    buttons:
      heldUnits > UNIT_EPSILON
        ? [{ ...remove, text: T('Удалить со средствами') }, createConvertButton(asset, heldUnits, closeAssetSheet)]
        : [{ ...remove, text: T('Удалить') }],
  });
}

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
import { getCurrentChangeContext, saveHoldingsChange } from '../holdings/save-change';
import { openOperationEditor } from '../operation/operation-form';
import { formatValueOrDash } from './holdings-list';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { sum } from '../../foundation/lists';
import { formatQuantity } from '../../foundation/text/numbers';

function createConvertButton(asset: Asset, qty: number): SheetButton {
  const toAsset =
    listMissingStablecoinOptions().find((value) => getBuiltinStablecoinTicker(value) === 'USDT') ?? 'USDT';
  return {
    text: T('Конвертировать'),
    cls: 'primary',
    icon: 'swap',
    onClick(sheet) {
      sheet.close();
      openOperationEditor('transfer', null, { asset: asset.id, qty, ...(!engine.isStable(asset) && { toAsset }) });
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
 * history is archived instead of deleted.
 */
export function openAssetDeletionSheet(assetId: string, onDeleted?: () => void): void {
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
    onDeleted?.();
  }

  const remove = { cls: 'danger', icon: 'trash', onClick: deleteAndClose };
  openSheet({
    title: T('Удалить {t}?', { t }),
    cls: 'confirm-sheet',
    stack: true,
    body: heldUnits > UNIT_EPSILON ? renderFundsWarning(asset, heldUnits) : renderRecordNote(asset),
    buttons:
      heldUnits > UNIT_EPSILON
        ? [{ ...remove, text: T('Удалить со средствами') }, createConvertButton(asset, heldUnits)]
        : [{ ...remove, text: T('Удалить') }],
  });
}

import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import type { SheetButton } from '../../foundation/ui/sheets/sheets';
import { sumpf } from '../../app/sumpf';
import { openAssetDeletionSheet } from '../removal/delete-asset-sheet';
import { bindAssetForm } from './asset-form-events';
import { AssetEditor } from './asset-editor';
import { refuseManualEntryIfLocked } from '../manual-entry';
import type { DiaryForms } from '../types';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { deepCopy } from '../../foundation/helpers';

/**
 * Returns true if the form can't be opened, and tells the user why. In a combined portfolio, assets can be neither
 * added nor edited. In a portfolio filled from an exchange account or a wallet, they can be edited but not added.
 */
function isEditRefused(isNew: boolean): boolean {
  return (isNew || sumpf.isSum()) && refuseManualEntryIfLocked();
}

/** Opens the sheet that adds an asset, with or without its first purchase, or changes an existing one. */
export const openAssetForm: DiaryForms['assetForm'] = (
  id,
  created,
  { cat, instrument, noPosition, heldBefore } = {},
) => {
  const stored = engine.asset(id);
  const isNew = stored === null;
  if (isEditRefused(isNew)) return;
  const color = engine.freeColor();
  const buttons: SheetButton[] = [
    ...(stored
      ? [
          {
            text: T('Удалить'),
            cls: 'danger',
            icon: 'trash',
            onClick: () => openAssetDeletionSheet(stored.id, () => sheet.close()),
          },
        ]
      : []),
    {
      text: stored ? T('Сохранить') : T('Добавить актив'),
      cls: 'primary',
      icon: 'check',
      onClick: (_, button) => void editor.saveWithCurrentPrice(sheet, button),
    },
  ];
  const sheet = openSheet({
    title: stored ? T('Актив {t}', { t: stored.ticker }) : T('Новый актив'),
    buttons,
    onClose: () => editor.stopSearch(),
  });
  const asset = stored ? deepCopy(stored) : { kind: 'market' as const, source: 'aggregate', cat, color };
  const editor = new AssetEditor(sheet.body, asset, isNew, isNew && !noPosition, {
    onCreated: created,
    close: () => sheet.close(),
  });
  if (heldBefore) editor.operationFormValues.choosePaymentSource();
  bindAssetForm(editor);
  if (instrument) editor.startWithInstrument(instrument);
  editor.draw();
  if (isNew) editor.fields.focusFirstField(sheet.body, [instrument ? 'qty' : 'query']);
};

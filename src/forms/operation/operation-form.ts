import { engine } from '../../diary/engine';
import type { OperationType } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import type { SheetButton } from '../../foundation/ui/sheets/sheets';
import { isManualEntryLocked, refuseManualEntryIfLocked } from '../manual-entry';
import { openTradeCard } from '../trade-card/trade-card-sheet';
import { isSaleWithResult } from './closed-trade';
import { openOperationDeletionSheet } from './delete-operation-sheet';
import type { OperationDraft } from '../draft/operation-draft';
import { bindOperationForm } from './operation-form-events';
import { OperationEditor } from './operation-editor';
import { createDraftFromOperation } from './stored-draft';
import type { OperationPreset } from '../types';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { getToday } from '../../foundation/time/days';

function createNewDraft(type: OperationType, preset: OperationPreset): OperationDraft {
  return { type, d: getToday(), ...preset, time: preset.time ?? engine.hhmm(Date.now()) };
}

/**
 * Opens the form for a new operation, or for the stored one with the id `operationId`. If the portfolio is filled
 * automatically, a stored operation opens in a sheet without input fields, and a new one can't be added.
 */
export function openOperationEditor(
  type?: OperationType | null,
  operationId?: string | null,
  preset: OperationPreset = {},
): void {
  const stored = operationId ? engine.get()?.ops.find(({ id }) => id === operationId) : undefined;
  if (operationId && isManualEntryLocked()) {
    QZ.apiui?.opSheet(operationId);
    return;
  }
  if (refuseManualEntryIfLocked() || (operationId && !stored)) return;

  const isClosing = stored && isSaleWithResult(stored);
  const deleteButtons: SheetButton[] = stored
    ? [
        {
          text: T('Удалить'),
          cls: 'danger',
          icon: 'trash',
          onClick: (sheet) => openOperationDeletionSheet(stored.id, () => sheet.close()),
        },
      ]
    : [];
  const sheet = openSheet({
    title: stored ? T('Операция') : T('Новая операция'),
    headActions: isClosing
      ? [{ icon: 'send', label: T('Карточка'), onClick: () => void openTradeCard(stored.id) }]
      : [],
    buttons: [
      ...deleteButtons,
      {
        text: stored ? T('Сохранить') : T('Добавить'),
        cls: 'primary',
        icon: 'check',
        onClick: (_, button) => void editor.saveWithCurrentPrice(sheet, button),
      },
    ],
    onClose: () => editor.stopListening(),
  });
  const draft = stored ? createDraftFromOperation(stored, preset) : createNewDraft(type || 'buy', preset);
  const editor = new OperationEditor(sheet.body, draft, stored, stored !== undefined || preset.ex !== undefined);
  bindOperationForm(editor);
  editor.draw();
  editor.scrollToActiveType();
  if (!stored) editor.fields.focusFirstField(sheet.body, ['qty', 'rub', 'value']);
}

/** Opens the sheet in which an operation is added or edited. */
import { engine } from '../../diary/engine';
import type { OperationType } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import type { SheetButton } from '../../foundation/ui/sheets/sheets';
import { isLocked, refuseManualEntry } from '../manual-entry';
import { tradeCard } from '../trade-card/sheet';
import { closedTrade } from './closed-trade';
import { deleteOp } from './delete';
import type { OperationDraft } from '../draft/draft';
import { bindOperationForm } from './form-events';
import { OperationEditor } from './editor';
import { createDraftFromOperation } from './stored-draft';
import type { OpPreset } from '../types';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { dayNow } from '../../foundation/time/days';

function newDraft(type: OperationType, preset: OpPreset): OperationDraft {
  return { type, d: dayNow(), ...preset, time: preset.time ?? engine.hhmm(Date.now()) };
}

export function opForm(type?: OperationType | null, editId?: string | null, preset: OpPreset = {}): void {
  const stored = editId ? engine.get()?.ops.find(({ id }) => id === editId) : undefined;
  if (editId && isLocked()) {
    QZ.apiui?.opSheet(editId);
    return;
  }
  if (refuseManualEntry() || (editId && !stored)) return;

  const closed = stored && closedTrade(stored);
  const remove: SheetButton[] = stored
    ? [
        {
          text: T('Удалить'),
          cls: 'danger',
          icon: 'trash',
          onClick: (sheet) => deleteOp(stored.id, () => sheet.close()),
        },
      ]
    : [];
  const sheet = openSheet({
    title: stored ? T('Операция') : T('Новая операция'),
    headActions: closed ? [{ icon: 'send', label: T('Карточка'), onClick: () => void tradeCard(stored.id) }] : [],
    buttons: [
      ...remove,
      {
        text: stored ? T('Сохранить') : T('Добавить'),
        cls: 'primary',
        icon: 'check',
        onClick: (_, button) => void editor.saveWithCurrentPrice(sheet, button),
      },
    ],
    onClose: () => editor.leave(),
  });
  const draft = stored ? createDraftFromOperation(stored, preset) : newDraft(type || 'buy', preset);
  const editor = new OperationEditor(sheet.body, draft, stored, stored !== undefined || preset.ex !== undefined);
  bindOperationForm(editor);
  editor.draw();
  editor.showType();
  if (!stored) editor.fields.begin(sheet.body, ['qty', 'rub', 'value']);
}

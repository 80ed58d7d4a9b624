/** The sheet in which the user adds, edits or deletes a stake. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { Stake } from '../../diary/types';
import { refuseManualEntryIfLocked } from '../../forms/manual-entry';
import { hasValidDayFormat } from '../../forms/draft/operation-time';
import { NumberFields } from '../../forms/fields/number-field';
import { mergeConcurrentChanges } from '../../forms/operation/concurrent-changes';
import { T } from '../../foundation/i18n';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { StakeEditorModel, type StakePreset } from './stake-editor';
import { renderStakeForm } from './stake-form-markup';
import { copyStakeWithChangeLogEntry, createStakeFromDraft } from './stake-record';
import { vibrate, $ } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { toast } from '../../foundation/ui/toasts';

type EditorActions = Readonly<Record<string, (editor: StakeEditorModel, value: string) => void>>;

/**
 * What a click on a button of the stake form does. The key is the name of the button's first data attribute, for
 * example `term` for `data-term`.
 */
const CLICK_ACTIONS: EditorActions = {
  apply: (editor, mode) => editor.applyFromToday(mode === 'today'),
  term: (editor, days) => (days === 'own' ? editor.chooseOwnTerm() : editor.chooseTerm(Number(days))),
  rate: (editor, mode) => editor.setRateSource(mode === 'mexc'),
  product: (editor, id) => editor.selectProduct(id),
  payout: ({ draft }, code) => (draft.payout = code),
  interest: ({ draft }, kind) => (draft.compound = kind === 'compound'),
  renew: ({ draft }) => (draft.autoRenew = !draft.autoRenew),
  do: (editor) => editor.qty.set(editor.available),
};

const INPUT_ACTIONS: EditorActions = {
  asset: (editor, id) => id !== editor.draft.asset && editor.chooseAsset(id),
  ex: (editor, id) => editor.chooseExchange(id),
  start: ({ draft }, day) => (draft.start = day),
  note: ({ draft }, text) => (draft.note = text),
};

function findProblem(editor: StakeEditorModel): string | null {
  const { asset, qty, apr, start, payout } = editor.record;
  if (!engine.asset(asset)) return T('Выберите актив');
  if (!(qty > 0)) return T('Укажите депозит');
  if (!(apr > 0)) return T('Укажите процент');
  if (!hasValidDayFormat(start)) return T('Укажите дату начала');
  return editor.term.isUnreadable || (payout === 'N' && editor.every.isUnreadable) ? T('Укажите число дней') : null;
}

/**
 * Returns the stake to be stored. If another tab has changed the stake since the form was opened, the user's changes are
 * applied to the changed stake, so that its histories of terms, rates and changes remain complete.
 */
function applyFormChanges({ entered, edit }: StakeEditorModel): Stake {
  if (!edit) return entered;
  const stored = engine.stake(edit.old.id) ?? edit.old;
  const currentEdit = { ...edit, old: stored };
  const stake = createStakeFromDraft(mergeConcurrentChanges(entered, edit.old, stored), currentEdit);
  return copyStakeWithChangeLogEntry(stake, currentEdit, Date.now());
}

function saveStake(editor: StakeEditorModel, sheet: Sheet): void {
  const problem = findProblem(editor);
  if (problem) {
    toast(problem, 'err');
    return;
  }
  const { edit } = editor;
  engine.saveStake(applyFormChanges(editor));
  sheet.close();
  const successText = edit?.fromToday ? T('Стейкинг изменён с сегодняшнего дня') : T('Стейкинг сохранён');
  void app.afterDataChange(edit ? successText : T('Стейкинг добавлен'));
}

async function deleteStake({ id }: Stake, sheet: Sheet): Promise<void> {
  const warning = T('Все начисленные награды по нему будут убраны из истории. Чтобы оставить их, завершите стейкинг.');
  if (!(await askToConfirm(T('Удалить стейкинг?'), warning, T('Удалить'), true))) return;
  engine.removeStake(id);
  sheet.close();
  void app.afterDataChange(T('Стейкинг удалён'));
}

/** Opens the form for an existing stake, or for a new one with the preset values. */
export function openStakeForm(stake: Stake | null = null, preset: StakePreset = {}): void {
  if (refuseManualEntryIfLocked()) return;
  const sheet: Sheet = openSheet({
    title: stake ? T('Стейкинг') : T('Новый стейкинг'),
    buttons: [
      ...(stake
        ? [{ text: T('Удалить'), cls: 'danger', icon: 'trash', onClick: () => void deleteStake(stake, sheet) }]
        : []),
      {
        text: stake ? T('Сохранить') : T('Добавить'),
        cls: 'primary',
        icon: 'check',
        onClick: () => saveStake(editor, sheet),
      },
    ],
  });
  const numberFields = new NumberFields(sheet.body, draw);
  const editor = new StakeEditorModel(stake, preset, numberFields);

  function draw(): void {
    if (sheet.closed) return;
    numberFields.draw(renderStakeForm(editor));
    for (const key of ['asset', 'ex', 'start', 'note'] as const) {
      const field = $<HTMLInputElement>(`[data-f="${key}"]`, sheet.body);
      const value = editor.draft[key] ?? '';
      if (field && field.value !== value) field.value = value;
    }
  }

  function handleInput({ target }: Event): void {
    const field = target as HTMLInputElement;
    const action = INPUT_ACTIONS[field.dataset['f'] ?? ''];
    if (!action) return;
    action(editor, field.value);
    draw();
  }

  sheet.body.addEventListener('click', ({ target }) => {
    const [key = '', value = ''] = Object.entries((target as Element).closest('button')?.dataset ?? {})[0] ?? [];
    const action = CLICK_ACTIONS[key];
    if (!action) return;
    vibrate();
    action(editor, value);
    if (key === 'rate') void editor.loadProducts().then(draw);
    draw();
  });
  sheet.body.addEventListener('input', handleInput);
  sheet.body.addEventListener('change', handleInput);
  void editor.loadProducts().then(draw);
  draw();
}

import { getSignedInUser } from '../../account/client/account-record';
import { showRequestError } from '../../account/client/show-request-error';
import { closeSheetOnUserChange } from '../../account/sheets/close-sheet-on-user-change';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { delegateClicks } from '../../foundation/ui/click-delegation';
import { disableWhilePending } from '../../foundation/ui/sheets/disable-while-pending';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { parseTextDraft, DraftStorage } from '../../foundation/draft-storage';
import { MAX_LENGTH } from '../rules/limits';
import { askTeamToChangeArticle, type TaskAction } from './client';
import { renderField } from './shared-markup';
import { $, setText } from '../../foundation/ui/elements';
import { renderSegmentedControl } from '../../foundation/ui/choices';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { toast } from '../../foundation/ui/toasts';

const HINTS = { update: 'обязательно — что обновить', delete: 'необязательно — почему удалить' };

const drafts = new DraftStorage('task', parseTextDraft);

/** Opens the sheet in which an admin asks the team to update or delete the given article. */
export function openArticleTaskSheet({ id, title }: { id: string; title: string }): Sheet {
  const draftKey = `${getSignedInUser()?.id} ${id}`;
  let action: TaskAction = 'update';

  const readNote = (): string => $<HTMLTextAreaElement>('textarea', sheet.body)?.value.trim() ?? '';

  async function send(sheet: Sheet, button: HTMLButtonElement): Promise<void> {
    const note = readNote();
    if (action === 'update' && !note) return void toast(T('Напишите, что обновить в статье'), 'err');
    try {
      const { again: wasAdded } = await disableWhilePending(button, askTeamToChangeArticle(id, action, note));
      sheet.close();
      drafts.save(draftKey, null);
      const successText = wasAdded
        ? T('Задача уже есть — примечание добавлено в неё')
        : T('Задача отправлена в Jovimar Control');
      toast(successText, 'ok', 3200);
    } catch (error) {
      showRequestError(error, 3600);
    }
  }

  const example = T('Например: курсы в таблице устарели, нужен новый скриншот…');
  const area = html`<span class="in area"><textarea rows="5" maxlength="${MAX_LENGTH.taskNote}" placeholder="${example}">${drafts.get(draftKey)}</textarea></span>`;
  const sheet = openSheet({
    title: T('В задачи JV Control'),
    body: html`<div class="lib-form">
      <p class="sub">${T('Задача появится у команды в Jovimar Control: что сделать со статьёй «{t}».', { t: title })}</p>
      <div class="lib-choice"></div>${renderField(T('Примечание'), area, T(HINTS.update))}</div>`,
    buttons: [
      { text: T('Отправить'), cls: 'primary', icon: 'send', onClick: (self, button) => void send(self, button) },
    ],
    onClose: () => keep(),
  });

  closeSheetOnUserChange(sheet);
  const keep = drafts.autosave(
    sheet.body,
    () => draftKey,
    () => readNote() || null,
  );

  function choose(chosen: string): void {
    action = chosen === 'delete' ? 'delete' : 'update';
    const actions = [
      ['update', T('Обновить'), 'edit'],
      ['delete', T('Удалить'), 'trash'],
    ] as const;
    reconcileHtml($('.lib-choice', sheet.body), renderSegmentedControl(actions, action, 'libaction'));
    setText($('.lib-hint', sheet.body), T(HINTS[action]));
  }

  sheet.body.addEventListener('click', delegateClicks({ libaction: choose }));
  choose(action);
  return sheet;
}

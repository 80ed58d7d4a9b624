/*
 * Asks for the password, has the account deleted and tells the user until when it can be restored.
 * The sheet's submit handler checks the password field first and then passes the deletion to the
 * form's `run`. The number of days in the cached server features decides whether the steps of a
 * delayed deletion are explained, while the date in the server's response decides which message
 * appears at the end.
 */
import { T } from '../../foundation/i18n';
import type { MarkupPart } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { getCachedServerFeatures } from '../client/server-features';
import { deleteAccount } from '../session/account-changes';
import { redrawAfterAccountChange } from './after-sign-in';
import { formatDeletionDate } from './restore-account';
import { FormSheet } from './form-sheet';
import { renderFormHeading, renderIntroParagraph, renderPasswordField, renderNumberedSteps } from './form-parts';
import { validatePasswordNotEmpty } from './validation';
import { toast } from '../../foundation/ui/toasts';

function deletionSteps(days: number): MarkupPart {
  return [
    renderFormHeading(T('Как проходит удаление')),
    renderNumberedSteps(
      T('Сразу: аккаунт выходит на всех устройствах, вход в него закрыт до восстановления.'),
      T('{n} дней аккаунт ждёт: всё на сервере сохраняется, на почту придёт письмо с датой удаления.', { n: days }),
      T('До тех пор посты, ответы и фото профиля остаются видны другим.'),
      T('Передумали — просто войдите в аккаунт за эти дни: приложение предложит его восстановить со всеми данными.'),
      T(
        'После этого срока аккаунт, копии данных, профиль, посты и ответы удаляются навсегда — вернуть их будет нельзя.',
      ),
    ),
  ];
}

async function deleteAndReport(form: FormSheet, onDeleted?: () => void): Promise<void> {
  // If this request fails, nothing below runs: the sheet isn't closed here and `onDeleted` isn't
  // called.
  const { deleteAt } = await deleteAccount(form.value('pw'));
  form.sheet.close();
  onDeleted?.();
  const d = formatDeletionDate(deleteAt);
  // Without a date to show, the message says that the account is already deleted and doesn't offer
  // a return.
  if (d) toast(T('Аккаунт будет удалён {d}. Передумаете — просто войдите до этой даты.', { d }), 'ok', 6000);
  else toast(T('Аккаунт удалён'), 'ok');
  redrawAfterAccountChange();
}

export function openAccountDeletionSheet(onDeleted?: () => void): Sheet {
  // Unknown features count as 0 days, which leaves the steps out of the sheet.
  const days = getCachedServerFeatures()?.accountGrace ?? 0;
  return new FormSheet({
    title: T('Удалить аккаунт?'),
    button: { danger: true },
    label: ({ isBusy }) => (isBusy ? T('Проверяю пароль…') : T('Удалить аккаунт')),
    body: () => [
      renderIntroParagraph(
        T(
          'С сервера будут удалены аккаунт, ваши посты, ответы и реакции в «Ruzer» и все копии данных. Данные на этом устройстве останутся.',
        ),
      ),
      days > 0 && deletionSteps(days),
      renderPasswordField('pw', T('Пароль')),
    ],
    // A shown problem ends the expression, so no request starts with an empty password.
    onSubmit: (form) =>
      form.showProblem(validatePasswordNotEmpty(form.value('pw'))) || form.run(() => deleteAndReport(form, onDeleted)),
  }).sheet;
}

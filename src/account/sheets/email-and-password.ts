/** The sheets in which signed-in users change their account's e-mail address or password. */
import { T } from '../../foundation/i18n';
import { html, type MarkupPart } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { getSignedInUser } from '../client/account-record';
import { getRequestErrorCode } from '../server-error';
import { changeEmail, changePassword } from '../session/account-changes';
import { FormSheet } from './form-sheet';
import { requestEmailCode } from './email-code';
import {
  renderInfoNote,
  renderEmailCodeField,
  renderIntroParagraph,
  renderEmailField,
  renderNewPasswordFields,
  renderPasswordField,
  renderHintParagraph,
  renderTotpField,
} from './form-parts';
import {
  validateEmailCodeFormat,
  validatePasswordNotEmpty,
  getEmailError,
  validateNewPassword,
  validateTotpOrRecoveryCodeFormat,
} from './validation';
import { toast } from '../../foundation/ui/toasts';

function newEmailStep(): MarkupPart {
  const mail = getSignedInUser()?.mail;
  return [
    mail && renderInfoNote('mail', html`<b>${mail}</b><br>${T('Вход и восстановление пароля')}`),
    renderIntroParagraph(
      T('Новая почта заменит эту: входить и получать коды вы будете с неё. На старую придёт уведомление.'),
    ),
    renderEmailField(T('Новая почта')),
  ];
}

/**
 * Changes the address in two steps within one sheet. `isCodeSent` selects the fields, the button's
 * label and what a submit does, so it must change before the form shows another step.
 */
export function openEmailChangeSheet(): Sheet {
  let isCodeSent = false;
  // The flag is also set if the server refuses a new code because one was sent recently, since
  // that code can still be entered.
  const requestCode = (form: FormSheet): Promise<void> => requestEmailCode(form, 'change', () => (isCodeSent = true));
  return new FormSheet({
    title: T('Почта аккаунта'),
    label({ isBusy }) {
      if (isCodeSent) return isBusy ? T('Проверяю пароль…') : T('Сменить почту');
      return isBusy ? T('Отправляю код…') : T('Получить код');
    },
    // The second step has no address field, so it relies on the form keeping the value of `mail`
    // from the first.
    body: (form) =>
      isCodeSent
        ? [renderEmailCodeField(form.value('mail').trim()), renderPasswordField('pw', T('Пароль аккаунта'))]
        : newEmailStep(),
    async onSubmit(form) {
      const [mail, code, password] = [form.value('mail').trim(), form.value('code'), form.value('pw')];
      if (!isCodeSent) {
        const same = mail.toLowerCase() === getSignedInUser()?.mail ? T('Это и есть почта аккаунта') : '';
        if (!form.showProblem(getEmailError(mail) || same)) await requestCode(form);
      } else if (!form.showProblem(validateEmailCodeFormat(code) || validatePasswordNotEmpty(password)))
        await form.run(async () => {
          await changeEmail(mail, code, password);
          form.sheet.close();
          toast(T('Почта аккаунта: {m}', { m: mail }), 'ok');
        });
    },
    clickHandlers: {
      resend: requestCode,
      // Returns to the address step. The typed code is cleared because it belongs to the address
      // entered before.
      other(form) {
        isCodeSent = false;
        form.setValue('code', '');
        form.showStep('mail');
      },
    },
  }).sheet;
}

/**
 * Returns the first problem found, or an empty string if the change may be sent. The new password
 * is compared with the current one last, after it has passed the general checks.
 */
function findChangeProblem(current: string, next: string, again: string): string {
  if (!current) return T('Введите текущий пароль');
  return (
    validateNewPassword(next, again, getSignedInUser()?.mail) ||
    (next === current ? T('Новый пароль совпадает со старым') : '')
  );
}

/**
 * Changes the password, with a second step for the authenticator's code only if the server asks
 * for it. Both steps send the same request, so the passwords entered first must stay in the form.
 */
export function openPasswordChangeSheet(): Sheet {
  /** Whether the server has asked for the authenticator's code. */
  let isTotpStep = false;
  return new FormSheet({
    title: T('Сменить пароль'),
    label: ({ isBusy }) => (isBusy ? T('Проверяю пароль…') : T('Сменить пароль')),
    body: ({ arePasswordsVisible: shown }) =>
      isTotpStep
        ? renderTotpField()
        : [
            renderPasswordField('current', T('Текущий пароль'), { isVisible: shown }),
            renderNewPasswordFields(T('Новый пароль'), T('Новый пароль ещё раз'), shown),
            renderHintParagraph(
              T('Копия данных в аккаунте останется как есть. На других устройствах нужно будет войти заново.'),
            ),
          ],
    autoSubmitFields: ['totp'],
    // Any other error gives false here, so this sheet adds no wording of its own for it.
    explainError: (error) => getRequestErrorCode(error) === 'bad_password' && T('Текущий пароль неверный'),
    async onSubmit(form) {
      const [current, next, totp] = [form.value('current'), form.value('pw'), form.value('totp').trim()];
      if (
        form.showProblem(
          isTotpStep ? validateTotpOrRecoveryCodeFormat(totp) : findChangeProblem(current, next, form.value('pw2')),
        )
      )
        return;
      await form.run(async () => {
        try {
          await changePassword(current, next, totp);
        } catch (error) {
          // The password fields must come back, because the code step offers no way to correct the
          // current password. The error is still thrown below.
          if (getRequestErrorCode(error) === 'bad_password') isTotpStep = false;
          // A request for the code isn't treated as a failure: the handler returns normally after
          // switching the step, and the sheet stays open. The next submit checks only the code and
          // repeats the change with it.
          if (getRequestErrorCode(error) !== 'totp_required') throw error;
          isTotpStep = true;
          return form.showStep('totp');
        }
        // Reached only when the server has accepted the change, as both paths through the catch
        // block leave the function.
        form.sheet.close();
        toast(T('Пароль изменён'), 'ok');
      });
    },
  }).sheet;
}

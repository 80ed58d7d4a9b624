/** The sheet that resets a forgotten password by an email code and signs the user in. */
import { T } from '../../foundation/i18n';
import type { MarkupPart } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { isAccountSession, resetPassword } from '../session/sign-in';
import { type AfterSignInOptions, syncAndGreetAfterSignIn } from './after-sign-in';
import { FormSheet } from './form-sheet';
import { requestEmailCode } from './email-code';
import {
  renderEmailCodeField,
  renderIntroParagraph,
  renderEmailField,
  renderNewPasswordFields,
  renderHintParagraph,
  renderTotpField,
  renderWarningBox,
} from './form-parts';
import { validateEmailCodeFormat, getEmailError, validateNewPassword } from './validation';

interface PasswordResetState extends AfterSignInOptions {
  isCodeSent?: boolean;
  needsTotp?: boolean;
  /**
   * Whether the user was warned that the copy of the diary in the account will be deleted. Pressing the button again
   * confirms this.
   */
  dropCopy?: boolean;
  /**
   * Whether the warning that the account's copy of the diary will be deleted has just appeared. The main button is
   * disabled meanwhile.
   */
  isWarningUnread?: boolean;
}

/**
 * The time in milliseconds for which the button is disabled after the warning appears, so that a double click can't
 * confirm the deletion of the account's copy of the diary.
 */
const WARNING_READING_MS = 1500;

function formMarkup(
  { isCodeSent: sent, needsTotp: needTotp, dropCopy }: PasswordResetState,
  form: FormSheet,
): MarkupPart {
  if (!sent)
    return [
      renderIntroParagraph(
        T('Введите почту аккаунта. Придёт код — с ним вы зададите новый пароль, а данные в аккаунте останутся.'),
      ),
      renderEmailField(T('Почта')),
    ];
  return [
    renderEmailCodeField(
      form.value('mail').trim(),
      'Если почта {m} привязана к аккаунту, на неё пришёл код. Он действует 10 минут.',
    ),
    renderNewPasswordFields(T('Новый пароль'), T('Новый пароль ещё раз'), form.arePasswordsVisible),
    needTotp && renderTotpField('', T('Аккаунт защищён аутентификатором: без его кода пароль не сменить.')),
    dropCopy &&
      renderWarningBox(
        T(
          'У аккаунта включено сквозное шифрование: ключ к копии данных был только у старого пароля, и сервер её открыть не может. С новым паролем копия в аккаунте будет удалена, а новой копией станут данные на этом устройстве. Вспомнили пароль — просто войдите с ним.',
        ),
        'lock',
      ),
    renderHintParagraph(T('На других устройствах нужно будет войти заново.')),
  ];
}

function getButtonLabel({ isCodeSent: sent, dropCopy }: PasswordResetState, { isBusy }: FormSheet): string {
  if (!sent) return isBusy ? T('Отправляю код…') : T('Получить код');
  if (isBusy) return T('Меняю пароль…');
  return dropCopy ? T('Удалить копию и сменить пароль') : T('Сменить пароль и войти');
}

async function submitNewPassword(resetState: PasswordResetState, form: FormSheet): Promise<void> {
  const totp = resetState.needsTotp ? form.value('totp').trim() : '';
  const outcome = await resetPassword(form.value('mail'), form.value('code'), form.value('pw'), totp, resetState);
  if (isAccountSession(outcome)) return syncAndGreetAfterSignIn(outcome, 'reset', '', resetState, form.sheet);
  if (outcome.totpRequired) {
    resetState.needsTotp = true;
    form.showStep('totp');
    if (totp) form.showProblem(T('Неверный код аутентификатора'));
  } else {
    Object.assign(resetState, { dropCopy: true, isWarningUnread: true });
    setTimeout(() => {
      resetState.isWarningUnread = false;
      form.draw();
    }, WARNING_READING_MS);
    form.draw();
    form.sheet.body.querySelector('.warnbox')?.scrollIntoView({ block: 'center' });
  }
}

export function openPasswordResetSheet({
  email = '',
  ...options
}: AfterSignInOptions & { email?: string } = {}): Sheet {
  const resetState: PasswordResetState = options;
  const requestCode = (form: FormSheet): Promise<void> =>
    requestEmailCode(form, 'reset', () => (resetState.isCodeSent = true));
  const opened = new FormSheet({
    title: T('Новый пароль'),
    label: (form) => getButtonLabel(resetState, form),
    body: (form) => formMarkup(resetState, form),
    isBlocked: () => Boolean(resetState.isWarningUnread),
    onSubmit(form) {
      if (!resetState.isCodeSent)
        return form.showProblem(getEmailError(form.value('mail').trim())) || requestCode(form);
      const problem =
        validateEmailCodeFormat(form.value('code')) || validateNewPassword(form.value('pw'), form.value('pw2'));
      return form.showProblem(problem) || form.run(() => submitNewPassword(resetState, form));
    },
    clickHandlers: {
      resend: requestCode,
      // The code and the warning belong to the previous email address, so they are reset before the user enters another
      // one.
      other(form) {
        Object.assign(resetState, { isCodeSent: false, needsTotp: false, dropCopy: false });
        form.setValue('code', '');
        form.showStep('mail');
      },
    },
  });
  opened.setValue('mail', email);
  return opened.sheet;
}

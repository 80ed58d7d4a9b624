/**
 * The sheet for a sign-in through an OAuth provider. The user confirms the sign-in in the browser, and the sheet waits
 * for the code that is shown there.
 */
import { translateWithMarkup, T } from '../../foundation/i18n';
import { openLink } from '../../foundation/network/open-link';
import { off, on } from '../../foundation/bus';
import { html, type MarkupPart } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { isRecord, stringOrEmpty } from '../../foundation/type-guards';
import { getRequestErrorCode, createErrorWithCode, type ServerError } from '../server-error';
import { server } from '../server';
import {
  beginOAuthSignIn,
  cancelOAuthSignIn,
  finishOAuthSignIn,
  getRunningOAuthSignIn,
  registerOAuthAccount,
  unlockOAuthAccountWithPassword,
} from '../session/oauth-sign-in';
import { isAccountSession } from '../session/sign-in';
import { type AfterSignInOptions, syncAndGreetAfterSignIn } from './after-sign-in';
import { askToRestoreAccount } from './restore-account';
import { FormSheet } from './form-sheet';
import {
  renderFormButtonRow,
  renderInfoNote,
  renderCodeField,
  renderFormHeading,
  renderIntroParagraph,
  renderNewPasswordFields,
  renderPasswordField,
  renderHintParagraph,
  renderSmallButton,
  renderTotpField,
} from './form-parts';
import { getOAuthProviderName } from './oauth-providers';
import { openPasswordResetSheet } from './password-reset';
import { validatePasswordNotEmpty, validateNewPassword, validateTotpOrRecoveryCodeFormat } from './validation';

interface OAuthSheetOptions extends Pick<AfterSignInOptions, 'done'> {
  /** A code that came in a link while this sheet was closed. It completes the running sign-in. */
  resumeCode?: string;
}

/**
 * One object of this type lives as long as the sheet. The form's callbacks all read and change it,
 * and it also serves as the options of `syncAndGreetAfterSignIn`, so `done` and `parent` travel
 * with it.
 */
interface OAuthSignInState extends AfterSignInOptions {
  providerName: string;
  /**
   * Starts at `wait`. The outcome or error of `finishOAuth` moves it to `totp`, `unlock` or `new`,
   * and it can go back from `unlock` to `totp`.
   */
  step: 'wait' | 'totp' | 'unlock' | 'new';
  /** The address of the provider's sign-in page, once the server has returned it. */
  pageUrl: string | null;
  /**
   * Empty in the step `wait`, and filled from the server's answer when another step is shown.
   */
  mail: string;
  /** Whether the user wants to restore an account that is about to be deleted. */
  shouldRestore: boolean;
}

function stepMarkup(
  { providerName: p, step, mail }: OAuthSignInState,
  { arePasswordsVisible: shown, isBusy }: FormSheet,
): MarkupPart {
  const named = { p, m: html`<b>${mail}</b>` };
  switch (step) {
    case 'wait':
      return [
        renderFormHeading(T('Подтвердите вход в браузере')),
        renderIntroParagraph(
          T(
            'Открылась страница {p}: войдите там и разрешите доступ к почте. Вход в Jovimar завершится сам — или введите код, который покажет страница.',
            { p },
          ),
        ),
        renderCodeField('page', T('Код со страницы'), 8),
        renderFormButtonRow(renderSmallButton('again', T('Открыть страницу ещё раз'), isBusy)),
        renderHintParagraph(T('Войти так можно в аккаунт, почта которого совпадает с почтой {p}.', { p })),
      ];
    case 'totp':
      return renderTotpField();
    case 'unlock':
      return [
        renderFormHeading(T('Введите пароль аккаунта')),
        renderIntroParagraph(
          translateWithMarkup(
            '{p} подтвердил вход в аккаунт {m}. Копия его данных защищена сквозным шифрованием — сервер не хранит ключ к ней. Пароль аккаунта откроет её на этом устройстве.',
            named,
          ),
        ),
        renderPasswordField('pw', T('Пароль'), { isVisible: shown, hasToggle: true }),
        renderFormButtonRow(renderSmallButton('forgot', T('Забыли пароль?'))),
      ];
    case 'new':
      return [
        renderFormHeading(T('Создайте аккаунт')),
        renderIntroParagraph(
          translateWithMarkup(
            '{p} подтвердил почту {m}. Аккаунта Jovimar с ней ещё нет — придумайте пароль, и он будет создан. Код из письма не нужен.',
            named,
          ),
        ),
        renderNewPasswordFields(T('Пароль'), T('Пароль ещё раз'), shown),
        renderInfoNote(
          'lock',
          T('Пароль шифрует копию ваших данных в аккаунте и нужен для входа по почте. Входить можно и через {p}.', {
            p,
          }),
        ),
      ];
  }
}

/**
 * Changes the state before drawing, because `form.showStep` calls back into `stepMarkup` and
 * `getButtonLabel`, which read it. The address is replaced too, so a caller that wants to keep it
 * must pass it again.
 */
function showStep(
  signInState: OAuthSignInState,
  form: FormSheet,
  step: OAuthSignInState['step'],
  mail?: unknown,
): void {
  signInState.step = step;
  signInState.mail = stringOrEmpty(mail);
  form.showStep();
}

/**
 * Sends everything typed so far and lets the outcome choose the next step. The code from the page
 * is needed in each attempt, although later steps don't show its field: `form.value` then returns
 * the text kept from the step `wait`.
 */
async function finishOAuth(signInState: OAuthSignInState, form: FormSheet): Promise<void> {
  // Built anew in each call, so the repeated call below picks up `shouldRestore`. Before the step
  // `unlock`, no password has been typed and `pw` is an empty text.
  const restoring = signInState.shouldRestore ? { mail: signInState.mail, password: form.value('pw') } : null;
  try {
    const outcome = await finishOAuthSignIn(form.value('page'), form.value('totp').trim(), restoring);
    // Checked before the closed sheet: a sign-in that has already produced a session is completed
    // even if the user closed the sheet during the request.
    if (isAccountSession(outcome))
      await syncAndGreetAfterSignIn(outcome, 'login', signInState.providerName, signInState, form.sheet);
    else if (form.sheet.closed) await cancelOAuthSignIn();
    else if (outcome.deleting) {
      // If the user declines, the step stays as it is and no error is shown.
      if (!(await askToRestoreAccount(outcome))) return;
      signInState.shouldRestore = true;
      await finishOAuth(signInState, form);
    } else if (outcome.pending)
      form.showProblem(T('Сначала подтвердите вход на странице {p}', { p: signInState.providerName }));
    else showStep(signInState, form, outcome.totpRequired ? 'totp' : 'unlock', outcome.mail);
  } catch (error) {
    // The authenticator's code has expired while the user was typing the password.
    if (signInState.step === 'unlock' && getRequestErrorCode(error)?.startsWith('totp_'))
      showStep(signInState, form, 'totp', signInState.mail);
    // For `no_account` the error is the normal way to the step `new`. Any other error goes on to
    // `FormSheet.run`, which shows its text, also after the return to `totp`: `showStep` clears
    // the old message first, and the new one appears afterwards.
    if (getRequestErrorCode(error) !== 'no_account') throw error;
    const said = (error as ServerError).body;
    // If the error has no object as its body, `false` is passed here, which is why `showStep`
    // takes an unknown value for the address.
    showStep(signInState, form, 'new', isRecord(said) && said['email']);
  }
}

/**
 * Returns the message for the current step's fields, or an empty text if the request may be sent.
 */
function findProblem({ step, mail }: OAuthSignInState, form: FormSheet): string {
  if (step === 'unlock') return validatePasswordNotEmpty(form.value('pw'));
  if (step === 'new') return validateNewPassword(form.value('pw'), form.value('pw2'), mail);
  if (step === 'totp') return validateTotpOrRecoveryCodeFormat(form.value('totp'));
  // The field shows the digits in two groups, so "1234 5678" is reduced to "12345678" before its
  // length is compared with 8.
  return form.value('page').replace(/\D/g, '').length === 8 ? '' : T('Введите 8 цифр со страницы входа');
}

/**
 * Chooses the request for the current step. The steps `wait` and `totp` always go through
 * `finishOAuth`.
 */
async function submitStep(signInState: OAuthSignInState, form: FormSheet): Promise<void> {
  const { step, mail } = signInState;
  // When an account is being restored, the password has to go along with the restoring request, so
  // this step then falls through to `finishOAuth` instead of unlocking directly.
  if (step === 'unlock' && !signInState.shouldRestore)
    return syncAndGreetAfterSignIn(
      await unlockOAuthAccountWithPassword(form.value('pw')),
      'login',
      mail,
      signInState,
      form.sheet,
    );
  if (step !== 'new') return finishOAuth(signInState, form);
  return syncAndGreetAfterSignIn(
    await registerOAuthAccount(form.value('page'), form.value('pw')),
    'register',
    mail,
    signInState,
    form.sheet,
  );
}

async function openProviderPage(provider: string, signInState: OAuthSignInState, form: FormSheet): Promise<void> {
  const { url } = await beginOAuthSignIn(provider);
  if (!/^https?:\/\//i.test(url))
    throw createErrorWithCode('oauth_off', T('Этот способ входа пока не настроен на сервере'));
  signInState.pageUrl = url;
  // The sheet may have been closed while the request was running, and then no page should appear.
  if (!form.sheet.closed) openLink(url);
}

function getButtonLabel({ step, pageUrl: url }: OAuthSignInState, { isBusy }: FormSheet): string {
  // While the first request is still fetching the address, `pageUrl` is null and the button keeps
  // its usual text, since no code is being checked yet.
  if (isBusy && url) return T('Проверяю…');
  return step === 'new' ? T('Создать аккаунт') : T('Войти');
}

export function openOAuthSheet(provider: string, { done, resumeCode }: OAuthSheetOptions = {}, parent?: Sheet): Sheet {
  const signInState: OAuthSignInState = {
    done,
    parent,
    providerName: getOAuthProviderName(provider),
    step: 'wait',
    pageUrl: null,
    mail: '',
    shouldRestore: false,
  };
  // Takes a code that arrives without typing. Setting a field's value from code fires no `input`
  // event, so the automatic submit of `FormSheet` doesn't happen and `submit` is called here.
  // Outside the step `wait` nothing is submitted.
  const useCode = (code: unknown): void => {
    opened.setValue('page', String(code));
    if (signInState.step === 'wait') opened.submit();
  };
  const opened = new FormSheet({
    title: T('Вход через {p}', { p: signInState.providerName }),
    label: (form) => getButtonLabel(signInState, form),
    body: (form) => stepMarkup(signInState, form),
    // `showProblem` returns true if there is a message, so the request runs only when the fields
    // are valid.
    onSubmit: (form) =>
      form.showProblem(findProblem(signInState, form)) || form.run(() => submitStep(signInState, form)),
    autoSubmitFields: ['page', 'totp'],
    // Covers a 404 in the step `new` that doesn't carry the code `no_account`. In other cases the
    // result is false and `FormSheet.run` uses the general error text.
    explainError: (error) =>
      signInState.step === 'new' &&
      (error as ServerError).status === 404 &&
      getRequestErrorCode(error) !== 'no_account' &&
      T('Сервер пока не создаёт аккаунт таким способом — зарегистрируйтесь по почте и паролю'),
    clickHandlers: {
      again(form) {
        // While the sign-in is still running, its page is simply opened again. Otherwise a new one
        // is begun, and the old code is cleared because it belonged to the previous sign-in.
        if (signInState.pageUrl && getRunningOAuthSignIn()) return openLink(signInState.pageUrl);
        form.setValue('page', '');
        return form.run(() => openProviderPage(provider, signInState, form));
      },
      forgot(form) {
        // Closing first runs `onClose`, which cancels this sign-in before the reset sheet takes
        // over `done` and `parent`.
        form.sheet.close();
        openPasswordResetSheet({ email: signInState.mail, done, parent });
      },
    },
    onClose() {
      // Must be the same function object that was passed to `on`, otherwise the listener would
      // outlive the sheet.
      off('server:oauth', useCode);
      server.oauthWaiting = false;
      void cancelOAuthSignIn();
    },
  });
  server.oauthWaiting = true;
  on('server:oauth', useCode);
  // A resumed code belongs to the sign-in that is already running, so no new one is begun and no
  // page is opened. `pageUrl` then stays null, and the button `again` would start a fresh sign-in.
  if (resumeCode) useCode(resumeCode);
  else void opened.run(() => openProviderPage(provider, signInState, opened));
  return opened.sheet;
}

/** The sheet for signing in and signing up, by email and password or through an OAuth provider. */
import { openPage } from '../../app/pages/open-page';
import { T } from '../../foundation/i18n';
import { hasWebCrypto } from '../../foundation/network/web-crypto';
import { openHttpsRequiredSheet } from './https-required';
import { QZ } from '../../foundation/qz';
import { html, type MarkupPart } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { loadServerFeatures, getOAuthProviders, type OAuthProviders } from '../client/server-features';
import { getAccountRecord, getSignedInUser } from '../client/account-record';
import { getRequestErrorCode } from '../server-error';
import { isAccountSession, signInWithPassword, registerAccount, type SignInStep } from '../session/sign-in';
import { type AfterSignInOptions, syncAndGreetAfterSignIn } from './after-sign-in';
import { askToRestoreAccount } from './restore-account';
import { FormSheet } from './form-sheet';
import { requestEmailCode } from './email-code';
import {
  renderFormButtonRow,
  renderInfoNote,
  renderEmailCodeField,
  renderFormHeading,
  renderIntroParagraph,
  renderEmailField,
  renderNewPasswordFields,
  renderPasswordField,
  renderTotpField,
  renderWarningBox,
} from './form-parts';
import { openOAuthSheet } from './oauth-sheet';
import { renderOAuthButtons } from './oauth-providers';
import { openPasswordResetSheet } from './password-reset';
import {
  validateEmailCodeFormat,
  validatePasswordNotEmpty,
  getEmailError,
  validateNewPassword,
  validateTotpOrRecoveryCodeFormat,
} from './validation';
import { toast } from '../../foundation/ui/toasts';
import { renderSegmentedControl } from '../../foundation/ui/choices';

export interface AuthOptions extends Pick<AfterSignInOptions, 'done'> {
  mode?: 'login' | 'register';
  /** A text that explains why an account is needed. */
  reason?: string;
}

/**
 * One mutable object for the whole life of the sheet: the click handlers and requests change it,
 * and the callbacks for the body, the button label and the blocked state read it. It is also
 * passed on as the options for what follows a sign-in, so it must keep `done`.
 */
interface SignInFormState extends AuthOptions {
  step: 'form' | 'code' | 'totp';
  /**
   * The email address to which the sign-in code was sent, partly hidden by the server. Empty if the server hasn't
   * returned it.
   */
  codeRecipient: string;
  /**
   * True until the server has answered, so registration isn't blocked while the answer is still on
   * its way.
   */
  canSendEmail: boolean;
  oauth: OAuthProviders | null;
  /** Whether the user wants to restore an account that is about to be deleted. */
  shouldRestore: boolean;
}

/**
 * The address is validated, sent and compared with the password in this trimmed form. Passwords
 * are used exactly as typed.
 */
const getEmail = (form: FormSheet): string => form.value('mail').trim();

function firstStepMarkup(
  { mode, reason, oauth, canSendEmail: mailOn }: SignInFormState,
  { arePasswordsVisible: shown }: FormSheet,
): MarkupPart {
  const tabs = renderSegmentedControl(
    [
      ['login', T('Вход')],
      ['register', T('Регистрация')],
    ],
    mode,
    'mode',
  );
  const head = [reason && renderInfoNote('info', reason), tabs, renderOAuthButtons(oauth)];
  if (mode === 'login')
    return [
      head,
      renderIntroParagraph(T('Войдите, чтобы вернуть данные из аккаунта и писать в «Ruzer».')),
      renderEmailField(T('Почта'), 'username'),
      renderPasswordField('pw', T('Пароль'), { isVisible: shown, hasToggle: true }),
      mailOn &&
        renderFormButtonRow(html`<button type="button" class="mini" data-au="forgot">${T('Забыли пароль?')}</button>`),
    ];
  return [
    head,
    renderIntroParagraph(
      T(
        'Аккаунт — это ваша почта и пароль. В нём хранится зашифрованная копия всех данных дневника: после переустановки или на новом устройстве войдите — и всё вернётся. Он же нужен, чтобы писать в «Ruzer».',
      ),
    ),
    !mailOn && renderWarningBox(T('Регистрация временно недоступна: на сервере не настроена отправка писем.')),
    renderEmailField(T('Почта')),
    renderNewPasswordFields(T('Пароль'), T('Пароль ещё раз'), shown),
    renderInfoNote(
      'mail',
      T('На почту придёт код подтверждения. Забудете пароль — восстановите его кодом из письма, данные останутся.'),
    ),
  ];
}

/**
 * The check for `totp` comes before the one for `mode` because that step looks the same in both
 * modes. When signing in, the code step prefers the partly hidden address from the server; when
 * signing up, it shows the typed one.
 */
function stepMarkup(formState: SignInFormState, form: FormSheet): MarkupPart {
  if (formState.step === 'form') return firstStepMarkup(formState, form);
  if (formState.step === 'totp') return renderTotpField();
  if (formState.mode === 'register')
    return [renderFormHeading(T('Подтвердите почту')), renderEmailCodeField(getEmail(form))];
  return [
    renderFormHeading(T('Вход с нового устройства')),
    renderEmailCodeField(
      formState.codeRecipient || getEmail(form),
      'Это устройство входит в аккаунт впервые. Мы отправили код на {m} — так никто не войдёт, даже узнав пароль.',
    ),
  ];
}

function getButtonLabel({ mode, step }: SignInFormState, { isBusy }: FormSheet): string {
  if (isBusy) return mode === 'register' && step === 'form' ? T('Отправляю код…') : T('Проверяю…');
  if (mode === 'login') return T('Войти');
  return step === 'form' ? T('Получить код') : T('Подтвердить');
}

/**
 * The names of the steps `code` and `totp` are also the names of their fields, so one value
 * selects the step, the field to clear and the field to show. The step must be set before
 * `showStep` is called.
 */
function showNextStep(
  formState: SignInFormState,
  form: FormSheet,
  { totpRequired, email = '', retryAfter }: SignInStep,
  isRepeated: boolean,
): void {
  formState.step = totpRequired ? 'totp' : 'code';
  formState.codeRecipient = email;
  form.setValue(formState.step, '');
  form.showStep(formState.step);
  // No email is sent for this step, so there is neither a countdown nor a message about a new
  // code.
  if (totpRequired) return;
  form.startCodeResendCountdown(retryAfter);
  // A `retryAfter` other than zero is reported as a code that was sent earlier; without it, the
  // user is told that a new one was sent.
  if (isRepeated) toast(retryAfter ? T('Код уже отправлен — проверьте почту') : T('Новый код отправлен'));
}

/**
 * The request has three outcomes: a session ends the sign-in, an account about to be deleted leads
 * to a question, and anything else asks for a further code. Each later step sends the email
 * address and password again, together with the codes entered so far.
 */
async function signIn(formState: SignInFormState, form: FormSheet, code = '', totp = ''): Promise<void> {
  const outcome = await signInWithPassword(getEmail(form), form.value('pw'), code, totp, formState.shouldRestore);
  if (isAccountSession(outcome))
    return syncAndGreetAfterSignIn(outcome, 'login', getEmail(form), formState, form.sheet);
  // The last argument is true only if the code step is already shown and the request carried no
  // code, which is the case when the user asks for another one.
  if (!outcome.deleting) return showNextStep(formState, form, outcome, formState.step === 'code' && !code);
  // If the user declines, the step and the entered values stay as they are, and nothing is
  // restored.
  if (!(await askToRestoreAccount(outcome))) return;
  // Stays set while the sheet is open, so the requests of later steps also carry the consent. The
  // same codes are then sent again.
  formState.shouldRestore = true;
  return signIn(formState, form, code, totp);
}

/**
 * Runs only from the code step and reads the code from the form itself, unlike `signIn`, which
 * gets it as an argument.
 */
async function signUp(formState: SignInFormState, form: FormSheet): Promise<void> {
  const session = await registerAccount(getEmail(form), form.value('pw'), form.value('code')).catch(
    (error: unknown) => {
      // The address can only be changed in the first step, so the form goes back there. The error
      // is still thrown, so that no greeting follows and the caller learns of the failure.
      if (getRequestErrorCode(error) === 'mail_taken') formState.step = 'form';
      throw error;
    },
  );
  await syncAndGreetAfterSignIn(session, 'register', getEmail(form), formState, form.sheet);
}

/** Signs in, or requests the email code for a new account. Also called when the user requests another code. */
function sendFirstRequest(formState: SignInFormState, form: FormSheet): Promise<void> {
  // `submitStep` reads this field in the `totp` step too, so an old code left here would be sent
  // along with the authenticator code.
  form.setValue('code', '');
  if (formState.mode === 'login') return form.run(() => signIn(formState, form));
  return requestEmailCode(form, 'register', () => (formState.step = 'code'));
}

/**
 * The validators return an empty text for valid input, and a request is sent only if `showProblem`
 * returns a falsy value for it.
 */
async function submitStep(formState: SignInFormState, form: FormSheet): Promise<void> {
  const [password, code, totp] = [form.value('pw'), form.value('code'), form.value('totp').trim()];
  const isSignIn = formState.mode === 'login';
  if (formState.step === 'totp') {
    if (!form.showProblem(validateTotpOrRecoveryCodeFormat(totp)))
      await form.run(() => signIn(formState, form, code, totp));
  } else if (formState.step === 'code') {
    if (!form.showProblem(validateEmailCodeFormat(code)))
      await form.run(() => (isSignIn ? signIn(formState, form, code) : signUp(formState, form)));
  } else {
    // Signing in only requires some password, so an account whose password breaks the rules for
    // new ones stays accessible. The strict rules and the repetition apply to registration.
    const passwordError = isSignIn
      ? validatePasswordNotEmpty(password)
      : validateNewPassword(password, form.value('pw2'), getEmail(form));
    // A problem with the address is shown before one with the password.
    if (!form.showProblem(getEmailError(getEmail(form)) || passwordError)) await sendFirstRequest(formState, form);
  }
}

/**
 * Opens the sheet to sign in or sign up. Without `mode`, signing up is shown first if this device has a diary but no
 * former account. If the page has no encryption because it was opened without https, opens an explanation instead.
 */
export function openSignInOrSignUpSheet(options: AuthOptions = {}): Sheet {
  if (!hasWebCrypto()) return openHttpsRequiredSheet();
  // If `QZ.cloud` is missing, the diary counts as empty, and signing in is shown first.
  const mayHaveAccount = Boolean(getAccountRecord().former) || (QZ.cloud?.isEmpty() ?? true);
  const { done, mode = mayHaveAccount ? 'login' : 'register' } = options;
  // `options` is spread first, so that an explicit `mode: undefined` can't replace the mode chosen
  // above.
  const formState: SignInFormState = {
    ...options,
    mode,
    step: 'form',
    codeRecipient: '',
    canSendEmail: true,
    oauth: getOAuthProviders(),
    shouldRestore: false,
  };
  const opened = new FormSheet({
    title: T('Аккаунт'),
    label: (form) => getButtonLabel(formState, form),
    body: (form) => stepMarkup(formState, form),
    onSubmit: (form) => submitStep(formState, form),
    // Only the first step of registration needs to be blocked: someone who already has a code can
    // still enter it if the server then reports that it can't send email.
    isBlocked: () => formState.mode === 'register' && formState.step === 'form' && !formState.canSendEmail,
    autoSubmitFields: ['code', 'totp'],
    clickHandlers: {
      mode(form, { dataset }) {
        // Any value other than `register` means signing in. The message is cleared below because
        // it may concern a field or rule of the mode just left.
        formState.mode = dataset['mode'] === 'register' ? 'register' : 'login';
        form.showProblem('');
      },
      forgot: (form) => openPasswordResetSheet({ email: getEmail(form), done, parent: form.sheet }),
      provider: (form, { dataset }) => openOAuthSheet(dataset['provider'] ?? '', { done }, form.sheet),
      resend: (form) => sendFirstRequest(formState, form),
      // Goes back to the first step so that another address can be entered. `codeRecipient` may
      // keep its old value, since `showNextStep` overwrites it before the code step of a sign-in
      // is shown again.
      other(form) {
        formState.step = 'form';
        form.showStep('mail');
      },
    },
  });
  // The sheet is returned without waiting for the server. It is first drawn with the providers
  // known so far, then again with the answer; a missing `oauth` becomes null and replaces the
  // earlier providers.
  void loadServerFeatures().then(({ mail, oauth = null }) => {
    Object.assign(formState, { canSendEmail: mail, oauth });
    opened.draw();
  });
  return opened.sheet;
}

/**
 * Passes no mode, so the default applies, and the sheet may open on registration.
 */
export function openSignInSheet(done?: AuthOptions['done']): Sheet {
  return openSignInOrSignUpSheet({ done });
}

/** Opens the account page of the settings. */
export function openAccountPage(): void {
  openPage('set-account', { dir: 1 });
}

/** Opens the account page if a user is signed in, otherwise the sheet to sign in. */
export function openAccountPageOrSignIn(options?: AuthOptions): Sheet | undefined {
  // `void` turns the result into undefined: only the sheet is returned to the caller, not the
  // page.
  return getSignedInUser() ? void openAccountPage() : openSignInOrSignUpSheet(options);
}

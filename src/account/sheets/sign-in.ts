/** The sheet for signing in and signing up. */
import { openPage } from '../../app/pages/open-page';
import { T } from '../../foundation/i18n';
import { hasWebCrypto } from '../../foundation/network/web-crypto';
import { openHttpsRequiredSheet } from './https-required';
import { QZ } from '../../foundation/qz';
import { html, type MarkupPart } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { features, oauthProviders, type OAuthProviders } from '../client/server-features';
import { account, user } from '../client/account-record';
import { getRequestErrorCode } from '../server-error';
import { isSession, login, register, type SignInStep } from '../session/sign-in';
import { type AfterSignInOptions, finishSignIn } from './after-sign-in';
import { askToRestoreAccount } from './restore-account';
import { FormSheet } from './form-sheet';
import { requestEmailCode } from './email-code';
import {
  actions,
  infoNote,
  codeField,
  heading,
  leadParagraph,
  emailField,
  newPasswordFields,
  passwordField,
  totpField,
  warningBox,
} from './form-parts';
import { oauthSheet } from './provider';
import { oauthButtons } from './provider-list';
import { resetSheet } from './reset';
import { codeProblem, emptyPasswordProblem, mailProblem, newPasswordProblem, totpProblem } from './validation';
import { toast } from '../../foundation/ui/toasts';
import { seg } from '../../foundation/ui/choices';

export interface AuthOptions extends Pick<AfterSignInOptions, 'done'> {
  mode?: 'login' | 'register';
  /** A text that explains why an account is needed. */
  reason?: string;
}

interface Entry extends AuthOptions {
  step: 'form' | 'code' | 'totp';
  /** The address to which the code was sent, as the server returns it. */
  to: string;
  /** Whether the server can send emails. */
  mailOn: boolean;
  oauth: OAuthProviders | null;
  /** Whether the user wants to restore an account that is about to be deleted. */
  restore: boolean;
}

const mailOf = (form: FormSheet): string => form.value('mail').trim();

function formStep({ mode, reason, oauth, mailOn }: Entry, { shown }: FormSheet): MarkupPart {
  const tabs = seg(
    [
      ['login', T('Вход')],
      ['register', T('Регистрация')],
    ],
    mode,
    'mode',
  );
  const head = [reason && infoNote('info', reason), tabs, oauthButtons(oauth)];
  if (mode === 'login')
    return [
      head,
      leadParagraph(T('Войдите, чтобы вернуть данные из аккаунта и писать в «Ruzer».')),
      emailField(T('Почта'), 'username'),
      passwordField('pw', T('Пароль'), { shown, eye: true }),
      mailOn && actions(html`<button type="button" class="mini" data-au="forgot">${T('Забыли пароль?')}</button>`),
    ];
  return [
    head,
    leadParagraph(
      T(
        'Аккаунт — это ваша почта и пароль. В нём хранится зашифрованная копия всех данных дневника: после переустановки или на новом устройстве войдите — и всё вернётся. Он же нужен, чтобы писать в «Ruzer».',
      ),
    ),
    !mailOn && warningBox(T('Регистрация временно недоступна: на сервере не настроена отправка писем.')),
    emailField(T('Почта')),
    newPasswordFields(T('Пароль'), T('Пароль ещё раз'), shown),
    infoNote(
      'mail',
      T('На почту придёт код подтверждения. Забудете пароль — восстановите его кодом из письма, данные останутся.'),
    ),
  ];
}

function body(formState: Entry, form: FormSheet): MarkupPart {
  if (formState.step === 'form') return formStep(formState, form);
  if (formState.step === 'totp') return totpField();
  if (formState.mode === 'register') return [heading(T('Подтвердите почту')), codeField(mailOf(form))];
  return [
    heading(T('Вход с нового устройства')),
    codeField(
      formState.to || mailOf(form),
      'Это устройство входит в аккаунт впервые. Мы отправили код на {m} — так никто не войдёт, даже узнав пароль.',
    ),
  ];
}

function label({ mode, step }: Entry, { busy: isBusy }: FormSheet): string {
  if (isBusy) return mode === 'register' && step === 'form' ? T('Отправляю код…') : T('Проверяю…');
  if (mode === 'login') return T('Войти');
  return step === 'form' ? T('Получить код') : T('Подтвердить');
}

function takeStep(
  formState: Entry,
  form: FormSheet,
  { totpRequired, email = '', retryAfter }: SignInStep,
  isRepeated: boolean,
): void {
  formState.step = totpRequired ? 'totp' : 'code';
  formState.to = email;
  form.fill(formState.step, '');
  form.next(formState.step);
  if (totpRequired) return;
  form.countDown(retryAfter);
  if (isRepeated) toast(retryAfter ? T('Код уже отправлен — проверьте почту') : T('Новый код отправлен'));
}

async function signIn(formState: Entry, form: FormSheet, code = '', totp = ''): Promise<void> {
  const outcome = await login(mailOf(form), form.value('pw'), code, totp, formState.restore);
  if (isSession(outcome)) return finishSignIn(outcome, 'login', mailOf(form), formState, form.sheet);
  if (!outcome.deleting) return takeStep(formState, form, outcome, formState.step === 'code' && !code);
  if (!(await askToRestoreAccount(outcome))) return;
  formState.restore = true;
  return signIn(formState, form, code, totp);
}

async function signUp(formState: Entry, form: FormSheet): Promise<void> {
  const session = await register(mailOf(form), form.value('pw'), form.value('code')).catch((error: unknown) => {
    if (getRequestErrorCode(error) === 'mail_taken') formState.step = 'form';
    throw error;
  });
  await finishSignIn(session, 'register', mailOf(form), formState, form.sheet);
}

/** Sends the first request, or another one for a new code. */
function begin(formState: Entry, form: FormSheet): Promise<void> {
  form.fill('code', '');
  if (formState.mode === 'login') return form.run(() => signIn(formState, form));
  return requestEmailCode(form, 'register', () => (formState.step = 'code'));
}

async function press(formState: Entry, form: FormSheet): Promise<void> {
  const [password, code, totp] = [form.value('pw'), form.value('code'), form.value('totp').trim()];
  const isSignIn = formState.mode === 'login';
  if (formState.step === 'totp') {
    if (!form.showProblem(totpProblem(totp))) await form.run(() => signIn(formState, form, code, totp));
  } else if (formState.step === 'code') {
    if (!form.showProblem(codeProblem(code)))
      await form.run(() => (isSignIn ? signIn(formState, form, code) : signUp(formState, form)));
  } else {
    const passwordError = isSignIn
      ? emptyPasswordProblem(password)
      : newPasswordProblem(password, form.value('pw2'), mailOf(form));
    if (!form.showProblem(mailProblem(mailOf(form)) || passwordError)) await begin(formState, form);
  }
}

/**
 * Opens the sheet to sign in or sign up. If this device has a diary but no former account, signing up is shown first.
 */
export function authSheet(options: AuthOptions = {}): Sheet {
  if (!hasWebCrypto()) return openHttpsRequiredSheet();
  const mayHaveAccount = Boolean(account().former) || (QZ.cloud?.isEmpty() ?? true);
  const { done, mode = mayHaveAccount ? 'login' : 'register' } = options;
  const formState: Entry = {
    ...options,
    mode,
    step: 'form',
    to: '',
    mailOn: true,
    oauth: oauthProviders(),
    restore: false,
  };
  const opened = new FormSheet({
    title: T('Аккаунт'),
    label: (form) => label(formState, form),
    body: (form) => body(formState, form),
    press: (form) => press(formState, form),
    blocked: () => formState.mode === 'register' && formState.step === 'form' && !formState.mailOn,
    submitting: ['code', 'totp'],
    clicks: {
      mode(form, { dataset }) {
        formState.mode = dataset['mode'] === 'register' ? 'register' : 'login';
        form.showProblem('');
      },
      forgot: (form) => resetSheet({ email: mailOf(form), done, parent: form.sheet }),
      provider: (form, { dataset }) => oauthSheet(dataset['provider'] ?? '', { done }, form.sheet),
      resend: (form) => begin(formState, form),
      other(form) {
        formState.step = 'form';
        form.next('mail');
      },
    },
  });
  void features().then(({ mail, oauth = null }) => {
    Object.assign(formState, { mailOn: mail, oauth });
    opened.draw();
  });
  return opened.sheet;
}

export function signInSheet(done?: AuthOptions['done']): Sheet {
  return authSheet({ done });
}

/** Opens the account page of the settings. */
export function accountManage(): void {
  openPage('set-account', { dir: 1 });
}

/** Opens the account page if a user is signed in, otherwise the sheet to sign in. */
export function accountSheet(options?: AuthOptions): Sheet | undefined {
  return user() ? void accountManage() : authSheet(options);
}

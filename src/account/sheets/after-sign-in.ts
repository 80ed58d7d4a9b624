/**
 * Synchronises the diary and greets the user after a sign-in. Also redraws the pages that show the account after a
 * sign-in, a sign-out or the deletion of the account.
 */
import { app } from '../../app/app';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { getServerErrorText } from '../client/error-text';
import type { AccountSession } from '../session/store-new-session';
import { toast } from '../../foundation/ui/toasts';

export interface AfterSignInOptions {
  /** Called after the sign-in, when the first synchronisation has ended or failed. */
  done?(session: AccountSession): void;
  /** The sheet from which the sign-in was opened. It is closed after the sign-in. */
  parent?: Sheet;
}

const GREETINGS = {
  register: 'Аккаунт {l} создан',
  reset: 'Пароль изменён, вы вошли: {l}',
  login: 'Вы вошли: {l}',
};
const LONG_TOAST_MS = 4000;

export function redrawAfterAccountChange(): void {
  if (app.view === 'set-account') app.go('settings', { dir: -1 });
  else if (app.view === 'settings' || app.view === 'voice') app.rerender();
}

function showGreeting(
  { user, restored }: AccountSession,
  kind: keyof typeof GREETINGS,
  fallbackName: string,
  syncResult?: string,
): void {
  const accountName = user.nick || user.mail || fallbackName;
  const greeting = T(GREETINGS[kind], { l: accountName });
  if (syncResult === 'restored')
    toast(T('Данные восстановлены из аккаунта {l}', { l: accountName }), 'ok', LONG_TOAST_MS);
  else if (syncResult === 'uploaded') toast(`${greeting} · ${T('данные сохранены в аккаунт')}`, 'ok', LONG_TOAST_MS);
  else toast(greeting, 'ok');
  if (restored)
    setTimeout(() => toast(T('Аккаунт восстановлен — удаление отменено'), 'ok', LONG_TOAST_MS), LONG_TOAST_MS + 200);
}

/**
 * Synchronises the diary after a sign-in and shows the result. `fallbackName` is shown if the account has neither a
 * name nor an email address.
 */
export async function syncAndGreetAfterSignIn(
  session: AccountSession,
  kind: keyof typeof GREETINGS,
  fallbackName: string,
  options: AfterSignInOptions,
  sheet: Sheet,
): Promise<void> {
  options.parent?.close();
  let syncResult: string | undefined;
  try {
    syncResult = await QZ.cloud?.afterSignIn(kind === 'register' ? null : (session.backup ?? null));
    showGreeting(session, kind, fallbackName, syncResult);
  } catch (error) {
    toast(T('Вы вошли, но с копией данных не получилось: {e}', { e: getServerErrorText(error) }), 'err', 5000);
  }
  sheet.close();
  redrawAfterAccountChange();
  if (syncResult === 'ask') QZ.forms?.cloudChoice?.();
  options.done?.(session);
}

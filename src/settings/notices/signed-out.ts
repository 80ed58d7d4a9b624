/**
 * The notice that the server has ended the session. The diary still works, but new operations are stored only on this
 * device.
 */
import { accountForms } from '../../account/account-forms';
import { getAccountRecord } from '../../account/client/account-record';
import { shouldMergeAtSignIn } from '../../account/sync/decide-sync-step';
import { ensureSyncState } from '../../account/sync/sync-state';
import { T } from '../../foundation/i18n';
import { emit, on } from '../../foundation/bus';
import { html, type MarkupPart } from '../../foundation/text/markup';
import { findClosestTarget } from '../../foundation/ui/click-delegation';
import { toast } from '../../foundation/ui/toasts';
import { renderNoticeIcon } from './notice-sheets';

const TOAST_MS = 6000;

export const SIGNED_OUT_TEXTS = {
  what: (): string => T('Вход в аккаунт на этом устройстве завершён'),
  /**
   * Returns the second sentence of the notice that the session has ended. If the next sign-in will merge this device's
   * diary with the account's copy, the sentence says so. Otherwise it says that the data are stored on this device
   * only.
   */
  so: (): string =>
    shouldMergeAtSignIn(ensureSyncState(getAccountRecord().former ?? {}))
      ? T('Дневник больше не сохраняется в аккаунт. Войдите снова — записи объединятся.')
      : T('Без аккаунта данные хранятся только на этом устройстве.'),
};

/**
 * Whether the last session on this device was ended by the server or from another device, not by a sign-out here. False
 * again after the next sign-in.
 */
export const isSignedOutByServer = (): boolean => Boolean(getAccountRecord().former?.unasked);

export function renderSignedOutNotice(): MarkupPart {
  return (
    isSignedOutByServer() &&
    html`<section class="card strip" data-signedout>${renderNoticeIcon('cloud', 'warn')}
    <div class="strip-t"><b>${SIGNED_OUT_TEXTS.what()}</b><small>${SIGNED_OUT_TEXTS.so()}</small></div>
    <div class="strip-acts"><button type="button" class="btn sm primary" data-signin-again>${T('Войти')}</button></div></section>`
  );
}

/** Handles a click inside the notice. Returns false if the click was elsewhere. */
export function handleSignedOutNoticeClick(event: Event): boolean {
  if (!findClosestTarget(event, '[data-signedout]')) return false;
  if (findClosestTarget(event, '[data-signin-again]')) accountForms.authSheet({ mode: 'login' });
  return true;
}

on('server:signed-out', () => toast(`${SIGNED_OUT_TEXTS.what()}. ${SIGNED_OUT_TEXTS.so()}`, 'err', TOAST_MS));
on('server:account', () => emit('notice'));

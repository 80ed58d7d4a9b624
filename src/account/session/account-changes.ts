/** Requests about the signed-in account: its protection, password and email address, signing out and deletion. */
import { T } from '../../foundation/i18n';
import {
  getAccountRecord,
  signOutAfterAccountDeletion,
  updateStoredUser,
  isUserSignedIn,
  signOutOnThisDevice,
  type User,
  getSignedInUser,
} from '../client/account-record';
import {
  requestWithSession,
  createSessionEndedError,
  requestAppServer,
  type RequestOptions,
  isServerUnreachable,
} from '../client/requests';
import { createErrorWithCode, type ServerError } from '../server-error';
import { type PasswordRecord, isPasswordOf, createPasswordRecord, type PasswordKeys } from '../encryption/password';
import { getTrustedDeviceKey, saveTrustedDeviceKey, SLOW_REQUEST } from './store-new-session';
import { fetchOwnAccount } from './recent-sign-ins';
import { fetchSaltAndDeriveKeys, buildNewPasswordRequestFields } from './sign-in';

export interface AccountSecurity {
  totp?: { on: boolean; since?: string; recoveryLeft?: number };
  /** Whether end-to-end encryption is on. Missing if the server doesn't support it. */
  e2e?: boolean;
  /**
   * Whether the server stores the data key, so that the account's copy of the diary survives a password reset by email.
   */
  recovery?: boolean;
}

/** Fetches which protections of the account are on. */
export function fetchAccountSecurity(): Promise<AccountSecurity> {
  return requestWithSession('GET', '/account/security');
}

/**
 * Derives the keys of the signed-in account from a password. The password is checked only when a request sends the key
 * `auth` to the server.
 */
export async function deriveAccountPasswordKeys(password: string): Promise<PasswordKeys> {
  const who = getSignedInUser();
  const { token } = getAccountRecord();
  if (!who) throw createErrorWithCode('register_required', T('Войдите в аккаунт'), { status: 403 });
  const passwordKeys = await fetchSaltAndDeriveKeys(
    who.mail ? { email: who.mail } : { login: who.login ?? '' },
    password,
  );
  if (getAccountRecord().token !== token) throw createSessionEndedError();
  return passwordKeys;
}

/** Sends a request that the user confirms with the account's password. */
export async function requestWithPassword<Answer>(
  path: string,
  password: string,
  body: object = {},
  options: RequestOptions = {},
): Promise<Answer> {
  const { auth } = await deriveAccountPasswordKeys(password);
  return requestWithSession('POST', path, { ...body, authKey: auth }, options);
}

/** A new password whose request got no response, so the server may have accepted it. */
let unconfirmedPassword: PasswordRecord | null = null;

/**
 * Whether the server has accepted the new password. Each password has its own salt, so the salt that the server returns
 * shows which password is the current one.
 */
async function isPasswordAccepted({ salt }: PasswordRecord): Promise<boolean> {
  const { mail, login } = getSignedInUser() ?? {};
  const response = await requestAppServer<{ salt?: string } | null>(
    'POST',
    '/auth/prelogin',
    mail ? { email: mail } : { login },
  );
  return response?.salt === salt;
}

/** Changes the password. The data key stays the same, so the copy of the diary on the server can still be decrypted. */
export async function changePassword(currentPassword: string, newPassword: string, totp?: string): Promise<void> {
  const { key, token } = getAccountRecord();
  if (isUserSignedIn() && !key)
    throw createErrorWithCode('bad_key', T('Не получилось подготовить ключ — обновите приложение'));
  const lastRecord = unconfirmedPassword;
  if (lastRecord && (await isPasswordAccepted(lastRecord)) && (await isPasswordOf(newPassword, lastRecord)))
    return void (unconfirmedPassword = null);
  const [{ auth }, newRecord] = await Promise.all([
    deriveAccountPasswordKeys(currentPassword),
    createPasswordRecord(newPassword, key ?? ''),
  ]);
  if (getAccountRecord().token !== token) throw createSessionEndedError();
  try {
    await requestWithSession(
      'POST',
      '/auth/password',
      { authKey: auth, totp: totp || undefined, ...buildNewPasswordRequestFields(newRecord) },
      SLOW_REQUEST,
    );
    unconfirmedPassword = null;
  } catch (error) {
    // The server may have accepted the password, but the response was lost. Some browsers then repeat the request by
    // themselves, and the server refuses the old password.
    if (await isPasswordAccepted(newRecord).catch(() => false)) return void (unconfirmedPassword = null);
    unconfirmedPassword = isServerUnreachable(error as ServerError) ? newRecord : null;
    throw error;
  }
}

/**
 * Changes the account's email address. The request also contains the data key, unless end-to-end encryption is on: then
 * the server must never see the key.
 */
export async function changeEmail(email: string, code: string, password: string): Promise<{ user?: User }> {
  const oldEmail = getSignedInUser()?.mail;
  const newEmail = email.trim();
  const change = async (): Promise<{ user?: User }> => {
    const dataKey = (await fetchAccountSecurity()).e2e ? undefined : getAccountRecord().key;
    return requestWithPassword('/account/mail', password, { email: newEmail, code, dataKey });
  };
  const answer = await change().catch(async (error: unknown) => {
    // The server may have accepted this or the previous request, but the response was lost.
    const now = await fetchOwnAccount().catch(() => null);
    if (now?.user?.mail !== newEmail.toLowerCase()) throw error;
    return now;
  });
  saveTrustedDeviceKey(email, getTrustedDeviceKey(oldEmail));
  return updateStoredUser(answer);
}

/**
 * Signs out on this device and, if `onAllDevices` is set, on all others. This device is signed out even if the request
 * fails. Returns whether the server has ended the sessions.
 */
export async function revokeSessionsAndSignOut(onAllDevices = false): Promise<boolean> {
  const { token } = getAccountRecord();
  const body = {
    all: onAllDevices,
    deviceKey: onAllDevices ? getTrustedDeviceKey(getSignedInUser()?.mail) : undefined,
  };
  const isServerInformed =
    isUserSignedIn() &&
    (await requestAppServer('POST', '/auth/signout', body, { endsSession: true }).then(
      () => true,
      () => false,
    ));
  if (getAccountRecord().token === token) signOutOnThisDevice();
  return isServerInformed;
}

/**
 * Deletes the account. `deleteAt` is returned if the server waits before the final deletion. The diary on this device
 * stays.
 */
export async function deleteAccount(password: string): Promise<{ deleteAt?: string; days?: number }> {
  const { token } = getAccountRecord();
  const answer = await requestWithPassword<{ deleteAt?: string } | null>(
    '/account/delete',
    password,
    {},
    { endsSession: true },
  );
  // The user may have signed in again in another tab, and stays signed in there.
  if ([token, undefined].includes(getAccountRecord().token)) signOutAfterAccountDeletion();
  return answer ?? {};
}

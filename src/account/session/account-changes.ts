/** What a signed-in person does to the account itself. */
import { T } from '../../foundation/i18n';
import { account, signOutDeletedAccount, setUser, signedIn, signOut, type User, user } from '../client/account-record';
import { authed, cancelled, request, isServerUnreachable as isUnanswered } from '../client/requests';
import { createError, type ServerError } from '../server-error';
import { type PasswordRecord, isPasswordOf, createPasswordRecord, type PasswordKeys } from '../keys/password';
import { deviceKey, keepDevice, SLOW_REQUEST } from './install';
import { me } from './recent-sign-ins';
import { deriveAccountKeys, toNewPasswordBody } from './sign-in';

export interface AccountSecurity {
  totp?: { on: boolean; since?: string; recoveryLeft?: number };
  /** Absent at a server without the mode. */
  e2e?: boolean;
  /** The server holds the data key, for a reset by letter. */
  recovery?: boolean;
}

export function security(): Promise<AccountSecurity> {
  return authed('GET', '/account/security');
}

/** The keys of what was typed as the account's password; whether it is, the server tells by them. */
export async function checkPassword(password: string): Promise<PasswordKeys> {
  const who = user();
  const { token } = account();
  if (!who) throw createError('register_required', T('Войдите в аккаунт'), { status: 403 });
  const made = await deriveAccountKeys(who.mail ? { email: who.mail } : { login: who.login ?? '' }, password);
  if (account().token !== token) throw cancelled();
  return made;
}

/** A change that the password must confirm. */
export async function confirmed<Answer>(
  path: string,
  password: string,
  body: object = {},
  options = {},
): Promise<Answer> {
  const { auth } = await checkPassword(password);
  return authed('POST', path, { ...body, authKey: auth }, options);
}

/** The keys of a new password whose answer was lost: the server may have taken them. */
let unanswered: PasswordRecord | null = null;

/** Each new password has a salt of its own, and the server tells the one that counts. */
async function isTaken({ salt }: PasswordRecord): Promise<boolean> {
  const { mail, login } = user() ?? {};
  const told = await request<{ salt?: string } | null>('POST', '/auth/prelogin', mail ? { email: mail } : { login });
  return told?.salt === salt;
}

/** The data key stays, and so does the account's copy. */
export async function changePassword(current: string, next: string, totp?: string): Promise<void> {
  const { key, token } = account();
  if (signedIn() && !key) throw createError('bad_key', T('Не получилось подготовить ключ — обновите приложение'));
  const before = unanswered;
  if (before && (await isTaken(before)) && (await isPasswordOf(next, before))) return void (unanswered = null);
  const [{ auth }, fresh] = await Promise.all([checkPassword(current), createPasswordRecord(next, key ?? '')]);
  if (account().token !== token) throw cancelled();
  try {
    await authed(
      'POST',
      '/auth/password',
      { authKey: auth, totp: totp || undefined, ...toNewPasswordBody(fresh) },
      SLOW_REQUEST,
    );
    unanswered = null;
  } catch (error) {
    const isLost = isUnanswered(error as ServerError);
    if (isLost && (await isTaken(fresh).catch(() => false))) return void (unanswered = null);
    unanswered = isLost ? fresh : null;
    throw error;
  }
}

/** The server of an end-to-end account must never see the data key, not even in passing. */
export async function changeMail(email: string, code: string, password: string): Promise<{ user?: User }> {
  const before = user()?.mail;
  const wanted = email.trim();
  const change = async (): Promise<{ user?: User }> => {
    const dataKey = (await security()).e2e ? undefined : account().key;
    return confirmed('/account/mail', password, { email: wanted, code, dataKey });
  };
  const answer = await change().catch(async (error: unknown) => {
    // The answer may have been lost, to this press or the one before.
    const now = await me().catch(() => null);
    if (now?.user?.mail !== wanted.toLowerCase()) throw error;
    return now;
  });
  keepDevice(email, deviceKey(before));
  return setUser(answer);
}

/** Signed out here whatever happens; answers whether the server has ended the sessions too. */
export async function logout(all = false): Promise<boolean> {
  const { token } = account();
  const body = { all, deviceKey: all ? deviceKey(user()?.mail) : undefined };
  const heard =
    signedIn() &&
    (await request('POST', '/auth/signout', body, { ends: true }).then(
      () => true,
      () => false,
    ));
  if (account().token === token) signOut();
  return heard;
}

/** `deleteAt` is told when the account waits before it goes. The diary on the device stays. */
export async function deleteAccount(password: string): Promise<{ deleteAt?: string; days?: number }> {
  const answer = await confirmed<{ deleteAt?: string } | null>('/account/delete', password, {}, { ends: true });
  signOutDeletedAccount();
  return answer ?? {};
}

/** What a signed-in person does to the account itself. */
import { T } from '../../foundation/i18n';
import { account, setUser, signedIn, signOut, type User, user } from '../client/record';
import { authed, cancelled, request } from '../client/requests';
import { failure } from '../failure';
import { newKeySet, type PasswordKeys } from '../keys/password';
import { deviceKey, keepDevice, SLOW } from './install';
import { accountKeys, asNew } from './sign-in';

export interface Security {
  totp?: { on: boolean; since?: string; recoveryLeft?: number };
  /** Absent at a server without the mode. */
  e2e?: boolean;
  /** The server holds the data key, for a reset by letter. */
  recovery?: boolean;
}

export function security(): Promise<Security> {
  return authed('GET', '/account/security');
}

/** The keys of what was typed as the account's password; whether it is, the server tells by them. */
export async function checkPassword(password: string): Promise<PasswordKeys> {
  const who = user();
  const { token } = account();
  if (!who) throw failure('register_required', T('Войдите в аккаунт'), { status: 403 });
  const made = await accountKeys(who.mail ? { email: who.mail } : { login: who.login ?? '' }, password);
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

/** The data key stays, and so does the account's copy. */
export async function changePassword(current: string, next: string): Promise<unknown> {
  const { key, token } = account();
  if (signedIn() && !key) throw failure('bad_key', T('Не получилось подготовить ключ — обновите приложение'));
  const [{ auth }, fresh] = await Promise.all([checkPassword(current), newKeySet(next, key ?? '')]);
  if (account().token !== token) throw cancelled();
  return authed('POST', '/auth/password', { authKey: auth, ...asNew(fresh) }, SLOW);
}

/** The server of an end-to-end account must never see the data key, not even in passing. */
export async function changeMail(email: string, code: string, password: string): Promise<{ user?: User }> {
  const before = user()?.mail;
  const dataKey = (await security()).e2e ? undefined : account().key;
  const answer = await confirmed<{ user?: User }>('/account/mail', password, { email: email.trim(), code, dataKey });
  keepDevice(email, deviceKey(before));
  return setUser(answer);
}

/** Signed out here whatever happens; answers whether the server has ended the sessions too. */
export async function logout(all = false): Promise<boolean> {
  const { token } = account();
  const body = { all, deviceKey: all ? deviceKey(user()?.mail) : undefined };
  const heard =
    signedIn() &&
    (await request('POST', '/auth/signout', body).then(
      () => true,
      () => false,
    ));
  if (account().token === token) signOut();
  return heard;
}

/** `deleteAt` is told when the account waits before it goes. The diary on the device stays. */
export async function deleteAccount(password: string): Promise<{ deleteAt?: string; days?: number }> {
  const answer = await confirmed<{ deleteAt?: string } | null>('/account/delete', password);
  signOut();
  return answer ?? {};
}

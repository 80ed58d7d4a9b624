/** Into an account through a provider, whose page shows eight digits or sends them back in a link. */
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { isRecord } from '../../foundation/type-guards';
import { config } from '../client/server-addresses';
import { request } from '../client/requests';
import { getRequestErrorCode, createError } from '../server-error';
import { b64url } from '../keys/cipher';
import { unwrap } from '../keys/password';
import { revokeSession, install, type AccountSession, parseSession, SLOW_REQUEST } from './install';
import { deriveAccountKeys, createAccount, type SignInOutcome, parseSignInStep } from './sign-in';

/** The host may close the app while the provider's page is open. */
const FILE = 'qz-oauth-flow';
const FLOW_MS = 15 * MINUTE;

interface Flow {
  id: string;
  secret: string;
  provider: string;
  at: number;
}

let flow: Flow | null = null;
/** A session of an end-to-end account: of no use until the password has opened its key. */
let pending: AccountSession | null = null;

function keep(now: Flow | null): void {
  flow = now;
  store.saveAux(FILE, now);
}

function expired(): Error {
  return createError('expired', T('Вход устарел — начните его заново'));
}

export function oauthFlow(): Flow | null {
  const found = flow ?? store.loadAux<Flow>(FILE);
  return isRecord(found) && found.id && !isOlderThan(found.at, FLOW_MS) ? found : null;
}

function proofOf(code: string): object {
  const now = oauthFlow();
  if (!now) throw expired();
  return { flow: now.id, secret: now.secret, code: code.replace(/\D/g, '') };
}

export async function oauthBegin(provider: string): Promise<{ url: string }> {
  const answer = await request<{ flow: string; secret: string; url: string }>('POST', '/auth/oauth/begin', {
    provider,
  });
  keep({ id: answer.flow, secret: answer.secret, provider, at: Date.now() });
  return answer;
}

/** Brings back an account that waits for its deletion. */
export interface RestoreCredentials {
  /** Of an end-to-end account, once the server has asked for its password. */
  mail: string;
  password: string;
}

export async function oauthFinish(
  code: string,
  totp?: string | null,
  restoring?: RestoreCredentials | null,
): Promise<SignInOutcome> {
  const { mail = '', password = '' } = restoring ?? {};
  const body = {
    ...proofOf(code),
    totp: totp || undefined,
    device: config().deviceId,
    restore: restoring ? true : undefined,
    authKey: password ? (await deriveAccountKeys({ email: mail }, password)).auth : undefined,
  };
  const answer = await request('POST', '/auth/oauth/finish', body, SLOW_REQUEST).catch((error: unknown) => {
    if (getRequestErrorCode(error) === 'expired') keep(null);
    throw error;
  });
  const step = parseSignInStep(answer, 'totpRequired', 'pending', 'deleting', 'passwordRequired');
  if (step) return step;
  keep(null);
  const session = parseSession(answer);
  if (session.dataKey) return install(session, session.dataKey);
  if (!session.e2e || !session.keyPw) {
    void revokeSession(session.token);
    throw createError('bad_key', T('Сервер не вернул ключ данных — войдите по паролю'));
  }
  pending = session;
  return password ? oauthUnlock(password) : { passwordRequired: true, mail: session.user.mail ?? '' };
}

export async function oauthUnlock(password: string): Promise<AccountSession> {
  const session = pending;
  if (!session?.user.mail) throw expired();
  const { data } = await deriveAccountKeys({ email: session.user.mail }, password);
  const key = await unwrap(data, session.keyPw ?? '').catch(() => null);
  if (!key) throw createError('bad_password', T('Неверный пароль'));
  if (pending !== session) throw expired();
  pending = null;
  return install(session, b64url(key));
}

export async function oauthCancel(): Promise<void> {
  const token = pending?.token;
  pending = null;
  if (token) await revokeSession(token);
}

/** For an address that the provider has confirmed and that has no account yet. */
export async function oauthRegister(code: string, password: string): Promise<AccountSession> {
  const session = await createAccount('/auth/oauth/register', proofOf(code), password);
  keep(null);
  return session;
}

/** Answers whether the link carried the code of the sign-in under way. */
export function oauthLink(link: string): boolean {
  const query = new URLSearchParams(/\?([^#]*)/.exec(link)?.[1]);
  const code = query.get('code') ?? '';
  const now = oauthFlow();
  if (!now || query.get('flow') !== now.id || !/^\d{8}$/.test(code)) return false;
  if (QZ.server?.oauthWaiting) QZ.emit('server:oauth', code);
  else QZ.forms?.oauthSheet?.(now.provider, { resumeCode: code });
  return true;
}

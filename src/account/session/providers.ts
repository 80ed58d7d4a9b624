/** Into an account through a provider, whose page shows eight digits or sends them back in a link. */
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { isRecord } from '../../foundation/untrusted';
import { config } from '../client/addresses';
import { request } from '../client/requests';
import { codeOf, failure } from '../failure';
import { b64url } from '../keys/cipher';
import { unwrap } from '../keys/password';
import { abandon, install, type Session, sessionOf, SLOW } from './install';
import { accountKeys, createAccount, type Outcome, stepOf } from './sign-in';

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
let pending: Session | null = null;

function keep(now: Flow | null): void {
  flow = now;
  store.saveAux(FILE, now);
}

function expired(): Error {
  return failure('expired', T('Вход устарел — начните его заново'));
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
export interface Restoring {
  /** Of an end-to-end account, once the server has asked for its password. */
  mail: string;
  password: string;
}

export async function oauthFinish(code: string, totp?: string | null, restoring?: Restoring | null): Promise<Outcome> {
  const { mail = '', password = '' } = restoring ?? {};
  const body = {
    ...proofOf(code),
    totp: totp || undefined,
    device: config().deviceId,
    restore: restoring ? true : undefined,
    authKey: password ? (await accountKeys({ email: mail }, password)).auth : undefined,
  };
  const answer = await request('POST', '/auth/oauth/finish', body, SLOW).catch((error: unknown) => {
    if (codeOf(error) === 'expired') keep(null);
    throw error;
  });
  const step = stepOf(answer, 'totpRequired', 'pending', 'deleting', 'passwordRequired');
  if (step) return step;
  keep(null);
  const session = sessionOf(answer);
  if (session.dataKey) return install(session, session.dataKey);
  if (!session.e2e || !session.keyPw) {
    void abandon(session.token);
    throw failure('bad_key', T('Сервер не вернул ключ данных — войдите по паролю'));
  }
  pending = session;
  return password ? oauthUnlock(password) : { passwordRequired: true, mail: session.user.mail ?? '' };
}

export async function oauthUnlock(password: string): Promise<Session> {
  const session = pending;
  if (!session?.user.mail) throw expired();
  const { data } = await accountKeys({ email: session.user.mail }, password);
  const key = await unwrap(data, session.keyPw ?? '').catch(() => null);
  if (!key) throw failure('bad_password', T('Неверный пароль'));
  if (pending !== session) throw expired();
  pending = null;
  return install(session, b64url(key));
}

export async function oauthCancel(): Promise<void> {
  const token = pending?.token;
  pending = null;
  if (token) await abandon(token);
}

/** For an address that the provider has confirmed and that has no account yet. */
export async function oauthRegister(code: string, password: string): Promise<Session> {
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

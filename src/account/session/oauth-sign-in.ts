/**
 * Signs in through an OAuth provider such as Google. After the provider has confirmed the user, a page of the app's
 * server shows an eight-digit code. The user types the code, or a link on the page returns it to the app.
 */
import { T } from '../../foundation/i18n';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { isRecord } from '../../foundation/type-guards';
import { getServerSettings } from '../client/server-addresses';
import { requestAppServer } from '../client/requests';
import { getRequestErrorCode, createErrorWithCode } from '../server-error';
import { encodeBase64Url } from '../encryption/cipher';
import { decryptDataKey } from '../encryption/password';
import {
  revokeSession,
  replaceAccountSession,
  type AccountSession,
  parseSession,
  SLOW_REQUEST,
} from './store-new-session';
import { fetchSaltAndDeriveKeys, createAccount, type SignInOutcome, parseRequiredSignInStep } from './sign-in';

/**
 * The name of the record that stores the running OAuth sign-in. It is stored because the native host may close the app
 * while the provider's page is open.
 */
const RECORD_NAME = 'qz-oauth-flow';
const MAX_FLOW_AGE_MS = 15 * MINUTE;

interface OAuthFlow {
  id: string;
  secret: string;
  provider: string;
  at: number;
}

let currentFlow: OAuthFlow | null = null;
/**
 * The session of an account with end-to-end encryption, until the user enters the password that decrypts its data key.
 */
let lockedSession: AccountSession | null = null;

function saveFlow(newFlow: OAuthFlow | null): void {
  currentFlow = newFlow;
  store.saveAux(RECORD_NAME, newFlow);
}

function createExpiredError(): Error {
  return createErrorWithCode('expired', T('Вход устарел — начните его заново'));
}

/** Returns the running OAuth sign-in. Returns null if there is none, or if it began more than 15 minutes ago. */
export function getRunningOAuthSignIn(): OAuthFlow | null {
  const found = currentFlow ?? store.loadAux<OAuthFlow>(RECORD_NAME);
  return isRecord(found) && found.id && !isOlderThan(found.at, MAX_FLOW_AGE_MS) ? found : null;
}

function buildFlowProof(code: string): object {
  const now = getRunningOAuthSignIn();
  if (!now) throw createExpiredError();
  return { flow: now.id, secret: now.secret, code: code.replace(/\D/g, '') };
}

/** Starts a sign-in and returns the address of the provider's page. */
export async function beginOAuthSignIn(provider: string): Promise<{ url: string }> {
  const answer = await requestAppServer<{ flow: string; secret: string; url: string }>('POST', '/auth/oauth/begin', {
    provider,
  });
  saveFlow({ id: answer.flow, secret: answer.secret, provider, at: Date.now() });
  return answer;
}

/**
 * What an OAuth sign-in needs to restore an account that is about to be deleted. The password is empty unless the
 * account has end-to-end encryption.
 */
export interface RestoreCredentials {
  /** The email address of the account. It is used only together with `password`, to derive the keys. */
  mail: string;
  password: string;
}

/**
 * Completes an OAuth sign-in with the code that the user got in the browser. If the server needs more, for example an
 * authenticator code, returns what is missing.
 */
export async function finishOAuthSignIn(
  code: string,
  totp?: string | null,
  restoring?: RestoreCredentials | null,
): Promise<SignInOutcome> {
  const { mail = '', password = '' } = restoring ?? {};
  const body = {
    ...buildFlowProof(code),
    totp: totp || undefined,
    device: getServerSettings().deviceId,
    restore: restoring ? true : undefined,
    authKey: password ? (await fetchSaltAndDeriveKeys({ email: mail }, password)).auth : undefined,
  };
  const answer = await requestAppServer('POST', '/auth/oauth/finish', body, SLOW_REQUEST).catch((error: unknown) => {
    if (getRequestErrorCode(error) === 'expired') saveFlow(null);
    throw error;
  });
  const step = parseRequiredSignInStep(answer, 'totpRequired', 'pending', 'deleting', 'passwordRequired');
  if (step) return step;
  saveFlow(null);
  const session = parseSession(answer);
  if (session.dataKey) return replaceAccountSession(session, session.dataKey);
  if (!session.e2e || !session.keyPw) {
    void revokeSession(session.token);
    throw createErrorWithCode('bad_key', T('Сервер не вернул ключ данных — войдите по паролю'));
  }
  lockedSession = session;
  return password
    ? unlockOAuthAccountWithPassword(password)
    : { passwordRequired: true, mail: session.user.mail ?? '' };
}

/**
 * Completes an OAuth sign-in to an account with end-to-end encryption. The password decrypts the account's data key.
 */
export async function unlockOAuthAccountWithPassword(password: string): Promise<AccountSession> {
  const session = lockedSession;
  if (!session?.user.mail) throw createExpiredError();
  const { data } = await fetchSaltAndDeriveKeys({ email: session.user.mail }, password);
  const key = await decryptDataKey(data, session.keyPw ?? '').catch(() => null);
  if (!key) throw createErrorWithCode('bad_password', T('Неверный пароль'));
  if (lockedSession !== session) throw createExpiredError();
  lockedSession = null;
  return replaceAccountSession(session, encodeBase64Url(key));
}

/** Ends the session of an OAuth sign-in that still waits for the account's password, if there is one. */
export async function cancelOAuthSignIn(): Promise<void> {
  const token = lockedSession?.token;
  lockedSession = null;
  if (token) await revokeSession(token);
}

/** Creates an account for an email address that the provider has confirmed. */
export async function registerOAuthAccount(code: string, password: string): Promise<AccountSession> {
  const session = await createAccount('/auth/oauth/register', buildFlowProof(code), password);
  saveFlow(null);
  return session;
}

/** Handles a link that has opened the app. Returns whether the link contained the code of the running OAuth sign-in. */
export function handleOAuthLink(link: string): boolean {
  const query = new URLSearchParams(/\?([^#]*)/.exec(link)?.[1]);
  const code = query.get('code') ?? '';
  const now = getRunningOAuthSignIn();
  if (!now || query.get('flow') !== now.id || !/^\d{8}$/.test(code)) return false;
  if (QZ.server?.oauthWaiting) emit('server:oauth', code);
  else QZ.forms?.oauthSheet?.(now.provider, { resumeCode: code });
  return true;
}

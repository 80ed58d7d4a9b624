/** Signs up and in by email and password, and resets a forgotten password. */
import { getServerSettings } from '../client/server-addresses';
import { requestAppServer, isServerUnreachable } from '../client/requests';
import type { ServerError } from '../server-error';
import { encodeBase64Url } from '../encryption/cipher';
import {
  type PasswordRecord,
  derivePasswordKeys,
  isPasswordOf,
  generateDataKey,
  createPasswordRecord,
  type PasswordKeys,
  decryptDataKey,
  encryptDataKey,
} from '../encryption/password';
import {
  getTrustedDeviceKey,
  replaceAccountSession,
  type AccountSession,
  parseSession,
  SLOW_REQUEST,
} from './store-new-session';

type Identity = { email: string } | { login: string };
type OptionalText = string | null | undefined;

/**
 * What a sign-in or a password reset still needs. In most cases the caller repeats the request with the same data and
 * adds what is missing.
 */
export interface SignInStep {
  codeRequired?: boolean;
  /** The email address to which the code was sent, partly hidden. */
  email?: string;
  /** Seconds until another code can be sent. Missing if a new code was sent now. */
  retryAfter?: number;
  totpRequired?: boolean;
  /** Whether the account is about to be deleted. */
  deleting?: boolean;
  deleteAt?: string;
  /**
   * Whether a new password would lose the copy of the diary on the server, because only the old password can decrypt
   * it.
   */
  e2eLoss?: boolean;
  /** Whether the user still has to confirm the sign-in on the provider's page. */
  pending?: boolean;
  /**
   * Whether the user must also enter the account's password, although the sign-in provider has confirmed the email
   * address. An account with end-to-end encryption needs the password to decrypt the data key, or to prove that the
   * user may cancel the account's deletion.
   */
  passwordRequired?: boolean;
  mail?: string;
  token?: undefined;
}

/**
 * The result of a sign-in: either a session, which is already stored on this device, or what the server still needs.
 */
export type SignInOutcome = AccountSession | SignInStep;

export function isAccountSession(outcome: SignInOutcome): outcome is AccountSession {
  return outcome.token !== undefined;
}

/** Returns the response as a `SignInStep` if one of the given fields is set in it, otherwise null. */
export function parseRequiredSignInStep(response: unknown, ...kinds: (keyof SignInStep)[]): SignInStep | null {
  const step = response as SignInStep | null;
  return kinds.some((kind) => step?.[kind]) ? { ...step, token: undefined } : null;
}

function parseIdentity(emailOrLogin: string): Identity {
  return emailOrLogin.indexOf('@') > 0 ? { email: emailOrLogin } : { login: emailOrLogin };
}

/**
 * Derives the keys from a password with the salt and the number of iterations that the server stores for the account.
 */
export async function fetchSaltAndDeriveKeys(identity: Identity, password: string): Promise<PasswordKeys> {
  const saltAndIterations = await requestAppServer<{ salt: string; iter: number } | null>(
    'POST',
    '/auth/prelogin',
    identity,
  );
  return derivePasswordKeys(password, saltAndIterations?.salt ?? '', saltAndIterations?.iter ?? 0);
}

export function buildNewPasswordRequestFields({ authKey, salt, iter, keyPw }: PasswordRecord): object {
  return { newAuthKey: authKey, newSalt: salt, newIter: iter, keyPw };
}

/** Makes the server email a code that proves that the address belongs to the user. */
export function sendEmailCode(email: string, purpose: 'register' | 'change' | 'reset'): Promise<unknown> {
  return requestAppServer('POST', '/auth/mail/code', { email: email.trim(), purpose }, SLOW_REQUEST);
}

/**
 * A sign-up that got no response. If it is repeated with the same keys, the server recognises it and responds as to the
 * first request.
 */
let unconfirmedAccount: { proof: string; made: PasswordRecord & { dataKey: string } } | null = null;

async function createAccountKeys(proofText: string, password: string): Promise<PasswordRecord & { dataKey: string }> {
  if (unconfirmedAccount?.proof === proofText && (await isPasswordOf(password, unconfirmedAccount.made)))
    return unconfirmedAccount.made;
  const dataKey = generateDataKey();
  return { ...(await createPasswordRecord(password, dataKey)), dataKey };
}

/**
 * Creates an account and signs in. `proof` contains the code that proves that the email address belongs to the user.
 */
export async function createAccount(
  path: string,
  proof: object,
  password: string,
  typedEmail?: string,
): Promise<AccountSession> {
  const accountKeys = await createAccountKeys(JSON.stringify(proof), password);
  unconfirmedAccount = { proof: JSON.stringify(proof), made: accountKeys };
  const answer = await requestAppServer(
    'POST',
    path,
    { ...proof, ...accountKeys, device: getServerSettings().deviceId },
    SLOW_REQUEST,
  ).catch((error: unknown) => {
    if (!isServerUnreachable(error as ServerError)) unconfirmedAccount = null;
    throw error;
  });
  unconfirmedAccount = null;
  return replaceAccountSession(answer, accountKeys.dataKey, typedEmail);
}

export function registerAccount(email: string, password: string, code: string): Promise<AccountSession> {
  return createAccount('/auth/register', { email: email.trim(), code }, password, email);
}

/** Signs in, or returns what the server still needs, for example an authenticator code. */
export async function signInWithPassword(
  emailOrLogin: string,
  password: string,
  code?: OptionalText,
  totp?: OptionalText,
  restore = false,
): Promise<SignInOutcome> {
  const identity = parseIdentity(emailOrLogin.trim());
  const { auth, data } = await fetchSaltAndDeriveKeys(identity, password);
  const body = {
    authKey: auth,
    device: getServerSettings().deviceId,
    deviceKey: getTrustedDeviceKey(emailOrLogin),
    code: code || undefined,
    totp: totp || undefined,
    // Accounts of the oldest kind have no encrypted data key: the key derived from the password is their data key.
    legacyKeyPw: await encryptDataKey(data, data),
    restore: restore || undefined,
    ...identity,
  };
  const answer = await requestAppServer('POST', '/auth/login', body, SLOW_REQUEST);
  const step = parseRequiredSignInStep(answer, 'codeRequired', 'totpRequired', 'deleting');
  if (step) return step;
  const { keyPw } = parseSession(answer);
  return replaceAccountSession(answer, encodeBase64Url(keyPw ? await decryptDataKey(data, keyPw) : data), emailOrLogin);
}

/**
 * Sets a new password and signs in, or returns what the server needs next. If the server doesn't have the data key, the
 * copy of the diary on the server would be lost. In this case the password is changed only with `dropCopy`, to which
 * the user must agree.
 */
export async function resetPassword(
  email: string,
  code: string,
  password: string,
  totp?: OptionalText,
  { dropCopy = false } = {},
): Promise<SignInOutcome> {
  const proof = { email: email.trim(), code, totp: totp || undefined };
  const storedKey = await requestAppServer<{ dataKey?: string } | null>('POST', '/auth/reset/key', proof);
  const totpStep = parseRequiredSignInStep(storedKey, 'totpRequired');
  if (totpStep) return totpStep;
  if (!storedKey?.dataKey && !dropCopy) return { e2eLoss: true };
  const dataKey = storedKey?.dataKey || generateDataKey();
  const body = {
    ...proof,
    ...buildNewPasswordRequestFields(await createPasswordRecord(password, dataKey)),
    device: getServerSettings().deviceId,
  };
  const answer = await requestAppServer('POST', '/auth/reset', body, SLOW_REQUEST);
  return parseRequiredSignInStep(answer, 'totpRequired', 'e2eLoss') ?? replaceAccountSession(answer, dataKey, email);
}

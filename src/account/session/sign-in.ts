/** Into an account by its password: signing up, signing in, and a new password for a forgotten one. */
import { config } from '../client/server-addresses';
import { request, isServerUnreachable as isUnanswered } from '../client/requests';
import type { ServerError } from '../server-error';
import { b64url } from '../keys/cipher';
import {
  type PasswordRecord,
  keys,
  isPasswordOf,
  generateDataKey,
  createPasswordRecord,
  type PasswordKeys,
  unwrap,
  wrap,
} from '../keys/password';
import { deviceKey, install, type AccountSession, parseSession, SLOW_REQUEST } from './install';

type Identity = { email: string } | { login: string };
type Given = string | null | undefined;

/** What the server wants before it opens a session. The caller asks again with all that it gave before, and that. */
export interface SignInStep {
  codeRequired?: boolean;
  /** Where the code went, partly masked. */
  email?: string;
  /** Only when no new letter went out: seconds until one may. */
  retryAfter?: number;
  totpRequired?: boolean;
  /** The account waits for its deletion. */
  deleting?: boolean;
  deleteAt?: string;
  /** Only the old password opens the account's copy: a new one loses it. */
  e2eLoss?: boolean;
  /** The person hasn't confirmed on the provider's page yet. */
  pending?: boolean;
  /** The provider has confirmed this address, but only the password opens the copy. */
  passwordRequired?: boolean;
  mail?: string;
  token?: undefined;
}

/** A session is installed by the time that it is answered. */
export type SignInOutcome = AccountSession | SignInStep;

export function isSession(outcome: SignInOutcome): outcome is AccountSession {
  return outcome.token !== undefined;
}

/** The step that an answer asks for, of those that may come here. */
export function parseSignInStep(answer: unknown, ...kinds: (keyof SignInStep)[]): SignInStep | null {
  const said = answer as SignInStep | null;
  return kinds.some((kind) => said?.[kind]) ? { ...said, token: undefined } : null;
}

function identityOf(name: string): Identity {
  return name.indexOf('@') > 0 ? { email: name } : { login: name };
}

/** The keys of a password, by the salt and rounds that the server keeps for the account. */
export async function deriveAccountKeys(identity: Identity, password: string): Promise<PasswordKeys> {
  const told = await request<{ salt: string; iter: number } | null>('POST', '/auth/prelogin', identity);
  return keys(password, told?.salt ?? '', told?.iter ?? 0);
}

/** A new password, as the server is told of it. */
export function toNewPasswordBody({ authKey, salt, iter, keyPw }: PasswordRecord): object {
  return { newAuthKey: authKey, newSalt: salt, newIter: iter, keyPw };
}

export function mailCode(email: string, purpose: 'register' | 'change' | 'reset'): Promise<unknown> {
  return request('POST', '/auth/mail/code', { email: email.trim(), purpose }, SLOW_REQUEST);
}

/** A sign-up without an answer. Sent again with the same keys, it is known to the server and answered as the first. */
let unanswered: { proof: string; made: PasswordRecord & { dataKey: string } } | null = null;

async function newAccountKeys(proof: string, password: string): Promise<PasswordRecord & { dataKey: string }> {
  if (unanswered?.proof === proof && (await isPasswordOf(password, unanswered.made))) return unanswered.made;
  const dataKey = generateDataKey();
  return { ...(await createPasswordRecord(password, dataKey)), dataKey };
}

/** `proof` shows that the address is the person's own. */
export async function createAccount(
  path: string,
  proof: object,
  password: string,
  mail?: string,
): Promise<AccountSession> {
  const made = await newAccountKeys(JSON.stringify(proof), password);
  unanswered = { proof: JSON.stringify(proof), made };
  const answer = await request('POST', path, { ...proof, ...made, device: config().deviceId }, SLOW_REQUEST).catch(
    (error: unknown) => {
      if (!isUnanswered(error as ServerError)) unanswered = null;
      throw error;
    },
  );
  unanswered = null;
  return install(answer, made.dataKey, mail);
}

export function register(email: string, password: string, code: string): Promise<AccountSession> {
  return createAccount('/auth/register', { email: email.trim(), code }, password, email);
}

export async function login(
  name: string,
  password: string,
  code?: Given,
  totp?: Given,
  restore = false,
): Promise<SignInOutcome> {
  const identity = identityOf(name.trim());
  const { auth, data } = await deriveAccountKeys(identity, password);
  const body = {
    authKey: auth,
    device: config().deviceId,
    deviceKey: deviceKey(name),
    code: code || undefined,
    totp: totp || undefined,
    // An account of the oldest kind has no wrapped key: its password key is its data key.
    legacyKeyPw: await wrap(data, data),
    restore: restore || undefined,
    ...identity,
  };
  const answer = await request('POST', '/auth/login', body, SLOW_REQUEST);
  const step = parseSignInStep(answer, 'codeRequired', 'totpRequired', 'deleting');
  if (step) return step;
  const { keyPw } = parseSession(answer);
  return install(answer, b64url(keyPw ? await unwrap(data, keyPw) : data), name);
}

/** Without the data key the account's copy is lost, and that needs the person's word: `dropCopy`. */
export async function resetPassword(
  email: string,
  code: string,
  password: string,
  totp?: Given,
  { dropCopy = false } = {},
): Promise<SignInOutcome> {
  const proof = { email: email.trim(), code, totp: totp || undefined };
  const kept = await request<{ dataKey?: string } | null>('POST', '/auth/reset/key', proof);
  const first = parseSignInStep(kept, 'totpRequired');
  if (first) return first;
  if (!kept?.dataKey && !dropCopy) return { e2eLoss: true };
  const dataKey = kept?.dataKey || generateDataKey();
  const body = {
    ...proof,
    ...toNewPasswordBody(await createPasswordRecord(password, dataKey)),
    device: config().deviceId,
  };
  const answer = await request('POST', '/auth/reset', body, SLOW_REQUEST);
  return parseSignInStep(answer, 'totpRequired', 'e2eLoss') ?? install(answer, dataKey, email);
}

/**
 * Creates signed-in accounts for tests that aren't about signing in. Their keys are random, so no password fits them.
 */
import { randomBytes } from 'node:crypto';
import type { User } from '../server/accounts/auth-service';
import { getLastCode } from './sent-emails';

/**
 * The address and the data folder of a running server. For the server that all browser tests share, use
 * `inject('address')` and `inject('dataDir')`.
 */
export interface ServerPlace {
  address: string;
  dataDir: string;
}

export interface SignedIn {
  /** `token`, `user` and `key` are what a device stores in its account record. */
  token: string;
  user: User;
  key: string;
  deviceKey: string;
  /** The key derived from the password. The device sends this key to the server instead of the password. */
  authKey: string;
}

const random = (bytes: number) => randomBytes(bytes).toString('base64url');

/** Returns random keys in the same format as those that a device creates for a new password. */
export function createRandomKeys() {
  const authKey = randomBytes(32).toString('hex');
  return { authKey, salt: random(16), iter: 600_000, keyPw: random(60), dataKey: random(32) };
}

export function createRandomEmail(): string {
  return `${randomBytes(6).toString('hex')}@mail.example`;
}

async function post({ address }: ServerPlace, path: string, body: object): Promise<SignedIn> {
  const headers = { 'content-type': 'application/json', 'x-platform': 'web' };
  const answer = await fetch(`${address}/v1${path}`, { method: 'POST', headers, body: JSON.stringify(body) });
  if (!answer.ok) throw new Error(`${path}: ${await answer.text()}`);
  return (await answer.json()) as SignedIn;
}

export async function createAccount(
  place: ServerPlace,
  email = createRandomEmail(),
  keys = createRandomKeys(),
): Promise<SignedIn> {
  await post(place, '/auth/mail/code', { email, purpose: 'register' });
  const code = getLastCode(place.dataDir, email);
  const { token, user, deviceKey } = await post(place, '/auth/register', { email, code, ...keys, device: random(9) });
  return { token, user, key: keys.dataKey, deviceKey, authKey: keys.authKey };
}

/**
 * Signs in to the same account from another device. Returns the account with the new device's `token` and `deviceKey`.
 */
export async function signInOtherDevice(place: ServerPlace, account: SignedIn): Promise<SignedIn> {
  const asking = { email: account.user.mail, authKey: account.authKey, device: random(9) };
  await post(place, '/auth/login', asking);
  const code = getLastCode(place.dataDir, asking.email);
  const { token, deviceKey } = await post(place, '/auth/login', { ...asking, code });
  return { ...account, token, deviceKey };
}

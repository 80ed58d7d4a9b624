/**
 * The password never leaves the device. Two keys are made of it: one that the server gets in its place,
 * and one that wraps the data key, under which the account's copy is sealed.
 */
import { utf8Encode } from '../../foundation/bytes';
import { T } from '../../foundation/i18n';
import { createError } from '../server-error';
import {
  b64url,
  type Bytes,
  withDecryptError,
  decrypt,
  encrypt,
  fromB64url,
  hex,
  random,
  sign,
  deriveKeyPbkdf2,
} from './cipher';

export const KDF_ITER = 600_000;
/** The server names the rounds: with fewer it could guess the password, with more it could stall the device. */
const FEWEST_ROUNDS = 100_000;
const MOST_ROUNDS = 10_000_000;
/** With other labels no existing account could sign in. */
const AUTH_LABEL = 'jovimar/auth-key/v01';
const DATA_LABEL = 'jovimar/data-key/v01';

export interface PasswordKeys {
  /** Stands for the password at the server; hexadecimal. */
  auth: string;
  /** Wraps the data key. */
  data: Bytes;
}

/** All that the server keeps of a password. */
export interface PasswordRecord {
  authKey: string;
  salt: string;
  iter: number;
  keyPw: string;
}

export async function keys(password: string, salt: string, rounds: number): Promise<PasswordKeys> {
  if (typeof salt !== 'string' || !Number.isInteger(rounds) || rounds < FEWEST_ROUNDS || rounds > MOST_ROUNDS)
    throw createError('bad_key', T('Не получилось подготовить ключ — обновите приложение'));
  const master = await deriveKeyPbkdf2(utf8Encode(password.normalize('NFC')), fromB64url(salt), rounds);
  return { auth: hex(await sign(master, utf8Encode(AUTH_LABEL))), data: await sign(master, utf8Encode(DATA_LABEL)) };
}

export async function wrap(passwordKey: Bytes, dataKey: Bytes): Promise<string> {
  return b64url(await encrypt(passwordKey, dataKey));
}

export function unwrap(passwordKey: Bytes, keyPw: string): Promise<Bytes> {
  return withDecryptError(() => decrypt(passwordKey, fromB64url(keyPw)));
}

/** As base64url. */
export function generateDataKey(): string {
  return b64url(random(32));
}

/** Whether the keys were made of this password. */
export async function isPasswordOf(password: string, { authKey, salt, iter }: PasswordRecord): Promise<boolean> {
  return (await keys(password, salt, iter)).auth === authKey;
}

export async function createPasswordRecord(password: string, dataKey: string): Promise<PasswordRecord> {
  const salt = b64url(random(16));
  const { auth, data } = await keys(password, salt, KDF_ITER);
  return { authKey: auth, salt, iter: KDF_ITER, keyPw: await wrap(data, fromB64url(dataKey)) };
}

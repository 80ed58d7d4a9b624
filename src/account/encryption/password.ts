/**
 * Derives two keys from the account's password, so that the password itself never leaves the device. One key is sent to
 * the server for the sign-in. The other encrypts the data key, with which the diary's copy in the account is encrypted.
 */
import { utf8Encode } from '../../foundation/bytes';
import { T } from '../../foundation/i18n';
import { createErrorWithCode } from '../server-error';
import {
  encodeBase64Url,
  type Bytes,
  rethrowAsDecryptError,
  decryptBytes,
  encryptBytes,
  decodeBase64Url,
  toHex,
  createRandomBytes,
  computeHmac,
  deriveKeyPbkdf2,
} from './cipher';

export const KEY_DERIVATION_ITERATIONS = 600_000;
/**
 * The minimum number of iterations for deriving keys from a password. The server sends the number; with fewer
 * iterations it could guess the password from the key that it gets.
 */
const MIN_ITERATIONS = 100_000;
/**
 * The maximum number of iterations. A higher number from the server is rejected, because it could block the device for
 * a long time.
 */
const MAX_ITERATIONS = 10_000_000;
/**
 * The labels that make the two keys differ, although both are derived from the same password. They must never change,
 * because this would lock out all existing accounts.
 */
const AUTH_LABEL = 'jovimar/auth-key/v01';
const DATA_LABEL = 'jovimar/data-key/v01';

export interface PasswordKeys {
  /** The key that the server gets instead of the password, as hexadecimal digits. */
  auth: string;
  /** The key that encrypts the data key. The data key encrypts the diary's copy in the account. */
  data: Bytes;
}

/**
 * What the server gets about a password: the key for the sign-in (`authKey`), how it was derived, and the data key in
 * encrypted form (`keyPw`).
 */
export interface PasswordRecord {
  authKey: string;
  salt: string;
  iter: number;
  keyPw: string;
}

/**
 * Derives two keys from a password: one that the server gets instead of the password, and one that encrypts the data
 * key. Fails if the number of iterations is outside the allowed range.
 */
export async function derivePasswordKeys(password: string, salt: string, iterations: number): Promise<PasswordKeys> {
  if (
    typeof salt !== 'string' ||
    !Number.isInteger(iterations) ||
    iterations < MIN_ITERATIONS ||
    iterations > MAX_ITERATIONS
  )
    throw createErrorWithCode('bad_key', T('Не получилось подготовить ключ — обновите приложение'));
  const masterKey = await deriveKeyPbkdf2(utf8Encode(password.normalize('NFC')), decodeBase64Url(salt), iterations);
  return {
    auth: toHex(await computeHmac(masterKey, utf8Encode(AUTH_LABEL))),
    data: await computeHmac(masterKey, utf8Encode(DATA_LABEL)),
  };
}

/** Encrypts the data key with the key derived from the password. */
export async function encryptDataKey(passwordKey: Bytes, dataKey: Bytes): Promise<string> {
  return encodeBase64Url(await encryptBytes(passwordKey, dataKey));
}

/** Decrypts the data key with the key derived from the password. */
export function decryptDataKey(passwordKey: Bytes, keyPw: string): Promise<Bytes> {
  return rethrowAsDecryptError(() => decryptBytes(passwordKey, decodeBase64Url(keyPw)));
}

/** Returns a random data key as base64url. */
export function generateDataKey(): string {
  return encodeBase64Url(createRandomBytes(32));
}

/** Whether the record was made from this password. */
export async function isPasswordOf(password: string, { authKey, salt, iter }: PasswordRecord): Promise<boolean> {
  return (await derivePasswordKeys(password, salt, iter)).auth === authKey;
}

export async function createPasswordRecord(password: string, dataKey: string): Promise<PasswordRecord> {
  const salt = encodeBase64Url(createRandomBytes(16));
  const { auth, data } = await derivePasswordKeys(password, salt, KEY_DERIVATION_ITERATIONS);
  return {
    authKey: auth,
    salt,
    iter: KEY_DERIVATION_ITERATIONS,
    keyPw: await encryptDataKey(data, decodeBase64Url(dataKey)),
  };
}

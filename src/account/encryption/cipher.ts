/** Encryption and hashing with the browser's Web Crypto, which exists only on secure pages (https). */
import { base64ToBytes, bytesToBase64 } from '../../foundation/bytes';
import { T } from '../../foundation/i18n';
import { createErrorWithCode } from '../server-error';

export type Bytes = Uint8Array<ArrayBuffer>;

const IV_BYTES = 12;

function getCrypto(): Crypto {
  if (!globalThis.crypto?.subtle) throw createErrorWithCode('no_crypto', T('Шифрование недоступно на этом устройстве'));
  return globalThis.crypto;
}

/** Returns random bytes that are safe to use as keys. */
export function createRandomBytes(count: number): Bytes {
  return getCrypto().getRandomValues(new Uint8Array(count));
}

/** Encodes bytes as base64url without padding. */
export function encodeBase64Url(bytes: Uint8Array): string {
  return bytesToBase64(bytes).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
}

export function decodeBase64Url(text: string): Bytes {
  return base64ToBytes(text.replaceAll('-', '+').replaceAll('_', '/'));
}

export function toHex(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

export function joinByteArrays(first: ArrayLike<number>, second: Uint8Array): Bytes {
  const whole = new Uint8Array(first.length + second.length);
  whole.set(first);
  whole.set(second, first.length);
  return whole;
}

/** Derives a 256-bit key from a password with PBKDF2 and HMAC-SHA-256. */
export async function deriveKeyPbkdf2(secret: Bytes, salt: Bytes, iterations: number): Promise<Bytes> {
  const { subtle } = getCrypto();
  const key = await subtle.importKey('raw', secret, 'PBKDF2', false, ['deriveBits']);
  return new Uint8Array(await subtle.deriveBits({ name: 'PBKDF2', hash: 'SHA-256', salt, iterations }, key, 256));
}

/** Computes the HMAC-SHA-256 of a message. */
export async function computeHmac(secret: Bytes, message: Bytes): Promise<Bytes> {
  const { subtle } = getCrypto();
  const key = await subtle.importKey('raw', secret, { name: 'HMAC', hash: 'SHA-256' }, false, ['sign']);
  return new Uint8Array(await subtle.sign('HMAC', key, message));
}

function aesKey(key: Bytes, use: KeyUsage): Promise<CryptoKey> {
  return getCrypto().subtle.importKey('raw', key, 'AES-GCM', false, [use]);
}

/** Encrypts with AES-GCM. The result consists of a new initialisation vector, the ciphertext and its tag. */
export async function encryptBytes(key: Bytes, plain: Bytes): Promise<Bytes> {
  const iv = createRandomBytes(IV_BYTES);
  const ciphertext = await getCrypto().subtle.encrypt({ name: 'AES-GCM', iv }, await aesKey(key, 'encrypt'), plain);
  return joinByteArrays(iv, new Uint8Array(ciphertext));
}

export async function decryptBytes(key: Bytes, encrypted: Bytes): Promise<Bytes> {
  const algorithm = { name: 'AES-GCM', iv: encrypted.subarray(0, IV_BYTES) };
  return new Uint8Array(
    await getCrypto().subtle.decrypt(algorithm, await aesKey(key, 'decrypt'), encrypted.subarray(IV_BYTES)),
  );
}

/**
 * Runs `decryptData` and turns any failure of it into the error "decrypt", because a wrong key and damaged data can't
 * be told apart.
 */
export async function rethrowAsDecryptError<Value>(decryptData: () => Promise<Value>): Promise<Value> {
  getCrypto();
  try {
    return await decryptData();
  } catch {
    throw createErrorWithCode('decrypt', T('Не получилось расшифровать копию — пароль не подходит к ней'));
  }
}

/*
 * Checks the key derivation and the encrypted formats against independent implementations:
 * published test vectors, Node's crypto and the noble ciphers. Data is exchanged in both
 * directions, because a mere round trip would also pass if both sides changed together, and
 * existing copies would then become unreadable. The remaining tests cover refused input and
 * platforms without compression or Web Crypto.
 */
import { createHmac, pbkdf2Sync } from 'node:crypto';
import { gunzipSync } from 'node:zlib';
import { gcm } from '@noble/ciphers/aes.js';
import { afterEach, expect, test, vi } from 'vitest';
import { utf8Decode, utf8Encode } from '../../foundation/bytes';
import { getServerErrorText } from '../client/error-text';
import { encodeBase64Url, decodeBase64Url, toHex, createRandomBytes, computeHmac, deriveKeyPbkdf2 } from './cipher';
import { derivePasswordKeys, generateDataKey, createPasswordRecord, decryptDataKey, encryptDataKey } from './password';
import { decryptJson, encryptJson } from './seal';

/**
 * 22 base64url characters for 16 bytes, including both characters that differ from ordinary
 * base64.
 */
const SALT = 'q83vEjRWeJCrze8SNFZ4_-';
const KEY = generateDataKey();
const base64 = (...parts: Iterable<number>[]): string =>
  Buffer.from(parts.flatMap((part) => [...part])).toString('base64');

afterEach(() => vi.unstubAllGlobals());

// The function returns 256 bits, so 64 hex digits are compared. PBKDF2 computes its output in
// blocks of 32 bytes, so a longer published result starts with the same digits.
test.each([
  ['passwd', 'salt', 1, '55ac046e56e3089fec1691c22544b605f94185216dde0465e68b9d57c20dacbc'],
  ['Password', 'NaCl', 80_000, '4ddcd8f60b98be21830cee5ef22701f9641a4418d04c0414aeff08876b34ab56'],
])('PBKDF2 of %s matches the test vector of RFC 7914', async (password, salt, rounds, expected) => {
  expect(toHex(await deriveKeyPbkdf2(utf8Encode(password), utf8Encode(salt), rounds))).toBe(expected);
});

test.each([
  ['Hi There', new Uint8Array(20).fill(0x0b), 'b0344c61d8db38535ca8afceaf0bf12b881dc200c9833da726e9376c2e32cff7'],
  [
    'what do ya want for nothing?',
    utf8Encode('Jefe'),
    '5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843',
  ],
])('HMAC of "%s" matches the test vector of RFC 4231', async (message, key, expected) => {
  expect(toHex(await computeHmac(key, utf8Encode(message)))).toBe(expected);
});

test('a password gives the same keys as for existing accounts, however its characters are composed in Unicode', async () => {
  // The expected keys come from the composed "й", while the tested password spells it as "и" plus
  // a combining breve. Without normalisation their bytes would differ, and the same password would
  // give other keys.
  const master = pbkdf2Sync('пароль-й', Buffer.from(SALT, 'base64url'), 100_000, 32, 'sha256');
  // One slow derivation yields both keys, separated by their HMAC labels. Changing a label changes
  // the key of every existing account.
  const labelled = (label: string): string => createHmac('sha256', master).update(label).digest('hex');
  const { auth, data } = await derivePasswordKeys('пароль-и\u0306', SALT, 100_000);
  expect([auth, toHex(data)]).toEqual([labelled('jovimar/auth-key/v01'), labelled('jovimar/data-key/v01')]);
});

// 99,999 lies just below the count that the previous test accepts. The fraction, the string and
// undefined show that the value must be a whole number.
test.each([99_999, 10_000_001, 600_000.5, '600000', undefined])(
  'a server’s request for %s key derivation rounds is refused',
  async (rounds) => {
    await expect(derivePasswordKeys('password', SALT, rounds as number)).rejects.toMatchObject({ code: 'bad_key' });
  },
);

test('a wrapped data key is standard AES-GCM, and only the right key unwraps it', async () => {
  const [passwordKey, dataKey] = [createRandomBytes(32), createRandomBytes(32)];
  const wrapped = await encryptDataKey(passwordKey, dataKey);
  const bytes = decodeBase64Url(wrapped);
  // 12 bytes of initialisation vector, 32 of key and 16 of tag make 60 bytes, which are exactly 80
  // characters without padding.
  expect(wrapped).toMatch(/^[\w-]{80}$/);
  expect(gcm(passwordKey, bytes.slice(0, 12)).decrypt(bytes.slice(12))).toEqual(dataKey);
  const iv = createRandomBytes(12);
  const theirs = encodeBase64Url(Uint8Array.from([...iv, ...gcm(passwordKey, iv).encrypt(dataKey)]));
  expect(await decryptDataKey(passwordKey, theirs)).toEqual(dataKey);
  await expect(decryptDataKey(createRandomBytes(32), theirs)).rejects.toMatchObject({ code: 'decrypt' });
});

// The lone surrogate can't be encoded in UTF-8, so it survives only because JSON writes it as an
// escape sequence. The repeated text leads to compression, the empty object doesn't.
test.each([
  [0, {}],
  [1, { note: 'Дневник \ud800 '.repeat(5000) }],
])('another implementation can decrypt data encrypted with the flags %i', async (flags, value) => {
  const blob = await encryptJson(KEY, value);
  const bytes = Buffer.from(blob, 'base64');
  // Bytes 2 to 13 are the initialisation vector. The ciphertext with its tag starts at byte 14.
  const inner = gcm(decodeBase64Url(KEY), bytes.subarray(2, 14)).decrypt(bytes.subarray(14));
  expect([bytes[0], bytes[1]]).toEqual([1, flags]);
  expect(JSON.parse(utf8Decode(flags ? gunzipSync(inner) : inner))).toEqual(value);
  expect(await decryptJson(KEY, blob)).toEqual(value);
  // A new initialisation vector for each call makes the results differ even for equal input.
  expect(await encryptJson(KEY, value)).not.toBe(blob);
});

test('invalid encrypted data and a wrong key fail with the code "decrypt"', async () => {
  const iv = createRandomBytes(12);
  const box = (text: string) => gcm(decodeBase64Url(KEY), iv).encrypt(utf8Encode(text));
  // This blob built by hand is accepted, so the variants of it below fail because of their one
  // change: another first byte, a compression flag on plain data, broken JSON or a flipped bit.
  expect(await decryptJson(KEY, base64([1, 0], iv, box('[7]')))).toEqual([7]);
  for (const blob of [
    base64([2, 0], iv, box('[7]')),
    base64([1, 1], iv, box('[7]')),
    base64([1, 0], iv, box('[7')),
    base64(
      [1, 0],
      iv,
      box('[7]').map((byte, at) => (at === 1 ? byte ^ 1 : byte)),
    ),
    await encryptJson(generateDataKey(), [7]),
    '',
    null as never,
  ])
    await expect(decryptJson(KEY, blob)).rejects.toMatchObject({ code: 'decrypt' });
});

test('data are encrypted uncompressed if the platform can’t compress, and an error says if it can’t encrypt', async () => {
  vi.stubGlobal('CompressionStream', undefined);
  const value = 'a'.repeat(1000);
  const blob = await encryptJson(KEY, value);
  expect(await decryptJson(KEY, blob)).toBe(value);
  // Replaced only now, because the blob above needed working encryption.
  vi.stubGlobal('crypto', {});
  // The functions are called one by one in the loop, so each rejection is caught at once.
  // Decryption must report the missing crypto too, not a wrong password.
  for (const work of [
    () => createPasswordRecord('password', KEY),
    () => encryptJson(KEY, 1),
    () => decryptJson(KEY, blob),
  ])
    expect(await work().catch(getServerErrorText)).toBe('Шифрование недоступно на этом устройстве');
});

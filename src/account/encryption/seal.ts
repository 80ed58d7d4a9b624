/**
 * Encrypts any value with the data key. The result is base64 of a version byte, a byte of flags and the encrypted JSON.
 */
import { base64ToBytes, bytesToBase64, utf8Decode, utf8Encode } from '../../foundation/bytes';
import {
  type Bytes,
  rethrowAsDecryptError,
  decryptBytes,
  encryptBytes,
  decodeBase64Url,
  joinByteArrays,
} from './cipher';

const VERSION = 1;
const GZIP = 1;

async function pipeThrough(stream: CompressionStream | DecompressionStream, bytes: Bytes): Promise<Bytes> {
  return new Uint8Array(await new Response(new Blob([bytes]).stream().pipeThrough(stream)).arrayBuffer());
}

/** Returns the compressed data, or null if compression doesn't make the data smaller or isn't supported. */
async function compress(plain: Bytes): Promise<Bytes | null> {
  try {
    const compressed = await pipeThrough(new CompressionStream('gzip'), plain);
    return compressed.length < plain.length ? compressed : null;
  } catch {
    return null;
  }
}

/** Encrypts a value. It is serialised at once, so later changes of the value aren't included. */
export async function encryptJson(dataKey: string, value: unknown): Promise<string> {
  const plain = utf8Encode(JSON.stringify(value));
  const compressed = await compress(plain);
  return bytesToBase64(
    joinByteArrays([VERSION, compressed ? GZIP : 0], await encryptBytes(decodeBase64Url(dataKey), compressed ?? plain)),
  );
}

/** Decrypts a value that `encryptJson` has encrypted. */
export function decryptJson(dataKey: string, blob: string): Promise<unknown> {
  return rethrowAsDecryptError(async () => {
    const bytes = base64ToBytes(blob);
    const [version, flags = 0] = bytes;
    if (version !== VERSION) throw new Error('Another version');
    const content = await decryptBytes(decodeBase64Url(dataKey), bytes.subarray(2));
    return JSON.parse(utf8Decode(flags & GZIP ? await pipeThrough(new DecompressionStream('gzip'), content) : content));
  });
}

/** An outside picture as a data address: a surface that has drawn one straight from the net can't be encoded any more. */
import { bytesToBase64 } from '../../foundation/bytes';
import { net } from '../../foundation/net';
import { waitAtMost } from '../../foundation/time/waiting';

const LIMIT_MS = 6000;
/** "No such picture"; a store of files says 403 for it too. */
const ABSENT = new Set([403, 404, 410]);

/** Null for a picture that isn't there. One that didn't come has no entry, and is asked for again. */
const imgCache = new Map<string, string | null>();

export function toSvgDataUrl(source: string): string {
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(source)}`;
}

function absent(status: number): null {
  if (ABSENT.has(status)) return null;
  throw new Error(`HTTP ${status}`);
}

async function readVector(url: string): Promise<string | null> {
  const { status, text } = await net.get(url, LIMIT_MS);
  if (status !== 200) return absent(status);
  // A hotel's sign-in page answers 200 as well.
  if (!text || !/<svg[\s>]/i.test(text)) throw new Error('not a picture');
  return toSvgDataUrl(text);
}

async function readPixels(url: string): Promise<string | null> {
  const answer = await fetch(url, {
    mode: 'cors',
    referrerPolicy: 'no-referrer',
    signal: AbortSignal.timeout(LIMIT_MS),
  });
  if (!answer.ok) return absent(answer.status);
  const blob = await answer.blob();
  return `data:${blob.type};base64,${bytesToBase64(new Uint8Array(await blob.arrayBuffer()))}`;
}

export async function remoteData(url: string): Promise<string | null> {
  if (!imgCache.has(url)) {
    const read = /\.svg(?:\?|$)/i.test(url) ? readVector : readPixels;
    const reading = read(url).then((data) => imgCache.set(url, data));
    // The network layer may try two ways, each with the whole limit.
    await waitAtMost(LIMIT_MS, reading);
  }
  return imgCache.get(url) ?? null;
}

/**
 * Loads an image from another website as a data URL. A canvas on which the image was drawn directly couldn't be saved.
 */
import { bytesToBase64 } from '../../foundation/bytes';
import { net } from '../../foundation/net';
import { waitAtMost } from '../../foundation/time/waiting';

const TIMEOUT_MS = 6000;
/** These statuses mean that the image doesn't exist. File storage services also use 403 for that. */
const MISSING_STATUSES = new Set([403, 404, 410]);

/**
 * Loaded images as data URLs, by the image's URL; null for an image that doesn't exist. After any other error there is
 * no entry, so the image is requested again.
 */
const imageCache = new Map<string, string | null>();

export function convertSvgToDataUrl(svgText: string): string {
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svgText)}`;
}

function handleErrorStatus(status: number): null {
  if (MISSING_STATUSES.has(status)) return null;
  throw new Error(`HTTP ${status}`);
}

async function fetchSvg(url: string): Promise<string | null> {
  const { status, text } = await net.get(url, TIMEOUT_MS);
  if (status !== 200) return handleErrorStatus(status);
  // The sign-in page of a public network also has the status 200, so the text must be checked.
  if (!text || !/<svg[\s>]/i.test(text)) throw new Error('not a picture');
  return convertSvgToDataUrl(text);
}

async function fetchBitmap(url: string): Promise<string | null> {
  const response = await fetch(url, {
    mode: 'cors',
    referrerPolicy: 'no-referrer',
    signal: AbortSignal.timeout(TIMEOUT_MS),
  });
  if (!response.ok) return handleErrorStatus(response.status);
  const blob = await response.blob();
  return `data:${blob.type};base64,${bytesToBase64(new Uint8Array(await blob.arrayBuffer()))}`;
}

export async function fetchImageAsDataUrl(url: string): Promise<string | null> {
  if (!imageCache.has(url)) {
    const read = /\.svg(?:\?|$)/i.test(url) ? fetchSvg : fetchBitmap;
    const reading = read(url).then((data) => imageCache.set(url, data));
    // The network layer may try two routes, and each may take the full time. This limit applies to both together.
    await waitAtMost(TIMEOUT_MS, reading);
  }
  return imageCache.get(url) ?? null;
}

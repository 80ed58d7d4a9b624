/** Uploads a video in parts. After each part, the server returns the offset of the next one. */
import { requestWithSession } from '../../account/client/requests';
import type { ServerError } from '../../account/server-error';
import { bytesToBase64 } from '../../foundation/bytes';
import { hasWebCrypto } from '../../foundation/network/web-crypto';
import { T } from '../../foundation/i18n';
import { getBackoffDelay, sleep } from '../../foundation/time/waiting';
import { isRecord } from '../../foundation/type-guards';
import type { LibraryAttachment } from '../rules/articles';
import { getArticleApiPath, parseResponseRecord } from './client';

const PART_BYTES = 3 * 1024 * 1024;
const MAX_FAILURES = 3;
/**
 * How long the upload waits after the first failure before it tries again, in milliseconds. Together with the longer
 * wait after the second failure, this is enough for a restart of the server.
 */
const FIRST_PAUSE_MS = 2000;
const MAX_PAUSE_MS = 8000;
/** The upload fails if the server accepts nothing this many times in a row. */
const MAX_STANDSTILLS = 3;
/** The upload fails if the server asks for an earlier offset this many times. */
const MAX_STEPS_BACK = 4;

/** Recognizes MP4, MOV and WebM by their first bytes. */
export function isVideo(bytes: Uint8Array): boolean {
  const startsWithAt = (at: number, signs: string): boolean =>
    String.fromCharCode(...bytes.subarray(at, at + 4)) === signs;
  return (bytes.length > 12 && startsWithAt(4, 'ftyp')) || (bytes.length > 4 && startsWithAt(0, '\x1a\x45\xdf\xa3'));
}

function getExpectedOffset({ code, body }: ServerError): { got: unknown } | null {
  return code === 'bad_offset' && isRecord(body) && body['got'] != null ? { got: body['got'] } : null;
}

/**
 * Returns the file's hash, by which the server recognizes an interrupted upload and continues it. Null if the page
 * can't use Web Crypto.
 */
async function hashFile(bytes: Uint8Array): Promise<string | null> {
  if (!hasWebCrypto()) return null;
  return bytesToBase64(new Uint8Array(await crypto.subtle.digest('SHA-256', bytes as Uint8Array<ArrayBuffer>)));
}

/** Uploads a video for an article, or continues an interrupted upload of the same file. */
export async function uploadArticleVideo(
  id: string,
  bytes: Uint8Array,
  meta?: { w?: number; h?: number } | null,
  onProgress?: (sent: number, total: number) => void,
): Promise<LibraryAttachment> {
  const size = bytes.length;
  const session = await requestWithSession<{ upload: string; chunk?: number; got?: number }>(
    'POST',
    `${getArticleApiPath(id)}/video`,
    { size, w: meta?.w ?? null, h: meta?.h ?? null, print: await hashFile(bytes) },
    { timeout: 30_000 },
  );
  const path = `${getArticleApiPath(id)}/video/${encodeURIComponent(session.upload)}`;
  const partSize = session.chunk || PART_BYTES;
  let offset = session.got ?? 0;
  let failures = 0;
  let standstills = 0;
  let stepsBack = 0;

  /** Sends one part. Returns null after a temporary failure, so that the part is sent again. */
  async function send(): Promise<{ got?: unknown } | null> {
    const data = bytesToBase64(bytes.subarray(offset, offset + partSize));
    try {
      const answer = await requestWithSession<{ got?: unknown } | null>(
        'POST',
        path,
        { at: offset, data },
        { timeout: 120_000 },
      );
      failures = 0;
      return answer ?? {};
    } catch (thrown) {
      const error = thrown as ServerError;
      const expected = getExpectedOffset(error);
      if (expected) return expected;
      if (++failures >= MAX_FAILURES || (error.status && error.status < 500)) throw error;
      await sleep(getBackoffDelay(FIRST_PAUSE_MS, 2 * (failures - 1), MAX_PAUSE_MS));
      return null;
    }
  }

  for (onProgress?.(offset, size); offset < size; onProgress?.(offset, size)) {
    const answer = await send();
    if (!answer) continue;
    const got = typeof answer.got === 'number' ? answer.got : NaN;
    standstills = got === offset ? standstills + 1 : 0;
    if (got < offset) stepsBack++;
    const possible = Number.isInteger(got) && got >= 0 && got <= size;
    if (!possible || standstills === MAX_STANDSTILLS || stepsBack === MAX_STEPS_BACK)
      throw new Error(T('Не получилось загрузить видео'));
    offset = got;
  }
  return parseResponseRecord(await requestWithSession('POST', `${path}/done`, {}, { timeout: 60_000 }));
}

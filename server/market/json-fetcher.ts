import type { FetchJson } from '../../src/market/exchanges/adapters/adapter';
import { withTimeout } from '../../src/foundation/time/waiting';
import { createYielder } from '../database/yielder';
import { detectBan } from '../outside/source-limits';
import { RefusingSources } from '../outside/refusing-sources';
import { UnreachableSources } from '../outside/unreachable-sources';
import type { FetchSource, SourceResponse } from '../outside/source';
import { HttpError } from '../requests/kit/http-error';
import { currentClientAddress, runDetached, AbandonedError } from '../requests/waiting/work';

/** Asked too often, or what it doesn't give from here: asking on makes it worse. */
const TURNED_AWAY = new Set([403, 429]);

/** The source wasn't asked, or gave no answer: that says nothing of what was asked for. */
export class SourceUnavailableError extends Error {}

/**
 * Each takes a millisecond and more to read, and many may come at once: others are served in between. It is read whoever
 * still waits, since an exchange was asked for it, and the next one will want it too.
 */
const LONG_BYTES = 32 * 1024;

const headers = { accept: 'application/json' };
/** What guests ask for is mostly an average: who has no time just now is left out of it, and holds up nobody. */
const WAIT_MS = 300;

/** The exchanges' answers as the client's own code reads them. A source that failed is left alone for a while. */
export function createJsonFetcher(source: FetchSource): FetchJson {
  const refusals = new RefusingSources();
  const silences = new UnreachableSources();
  return async (url, timeoutMs) => {
    const address = new URL(url);
    const { host } = address;
    const guest = currentClientAddress();
    if (refusals.find(host, guest) || silences.has(host, guest))
      throw new SourceUnavailableError(`${host} failed a moment ago`);
    let answer: SourceResponse;
    try {
      answer = await withTimeout(source({ method: 'GET', url, headers, waitMs: WAIT_MS }), timeoutMs);
    } catch (error) {
      // It was never asked: this server had no time for the question, or the guest for its answer.
      if (error instanceof HttpError || error instanceof AbandonedError) throw error;
      silences.begin(host, guest);
      throw new SourceUnavailableError(`${host} did not answer`, { cause: error });
    }
    const { status, body, retryAfterMs } = answer;
    const ban = detectBan(address, status);
    if (ban || TURNED_AWAY.has(status)) {
      refusals.begin(host, answer, { guest, forMs: retryAfterMs ?? ban?.forMs, isForAll: ban?.isForAll });
      throw new SourceUnavailableError(`${host}: HTTP ${status}`);
    }
    if (status >= 500) silences.begin(host, guest);
    if (status >= 400) throw Object.assign(new Error(`${host}: HTTP ${status}`), { status });
    if (body.length > LONG_BYTES) await runDetached(createYielder)();
    try {
      const said = JSON.parse(body.toString()) as unknown;
      refusals.end(host, guest);
      return said;
    } catch (error) {
      // A page in the place of data: a guard stands before the source.
      refusals.begin(host, answer, { guest });
      throw error;
    }
  };
}

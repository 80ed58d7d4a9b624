import type { Ask } from '../../src/market/exchanges/adapters/adapter';
import { withTimeLimit } from '../../src/foundation/time/waiting';
import { pace } from '../database/pace';
import { banOf } from '../outside/patience';
import { Refusals } from '../outside/refusals';
import { Silences } from '../outside/silences';
import type { Source, SourceAnswer } from '../outside/source';
import { Refusal } from '../requests/kit/refusal';
import { causeNow, forEverybody, Unwanted } from '../requests/waiting/work';

/** Asked too often, or what it doesn't give from here: asking on makes it worse. */
const TURNED_AWAY = new Set([403, 429]);

/** The source wasn't asked, or gave no answer: that says nothing of what was asked for. */
export class Unanswered extends Error {}

/**
 * Each takes a millisecond and more to read, and many may come at once: others are served in between. It is read whoever
 * still waits, since an exchange was asked for it, and the next one will want it too.
 */
const LONG_BYTES = 32 * 1024;

const headers = { accept: 'application/json' };
/** What guests ask for is mostly an average: who has no time just now is left out of it, and holds up nobody. */
const WAIT_MS = 300;

/** The exchanges' answers as the client's own code reads them. A source that failed is left alone for a while. */
export function askOver(source: Source): Ask {
  const refusals = new Refusals();
  const silences = new Silences();
  return async (url, timeoutMs) => {
    const address = new URL(url);
    const { host } = address;
    const guest = causeNow();
    if (refusals.find(host, guest) || silences.has(host, guest)) throw new Unanswered(`${host} failed a moment ago`);
    let answer: SourceAnswer;
    try {
      answer = await withTimeLimit(source({ method: 'GET', url, headers, waitMs: WAIT_MS }), timeoutMs);
    } catch (error) {
      // It was never asked: this server had no time for the question, or the guest for its answer.
      if (error instanceof Refusal || error instanceof Unwanted) throw error;
      silences.begin(host, guest);
      throw new Unanswered(`${host} did not answer`, { cause: error });
    }
    const { status, body, retryAfterMs } = answer;
    const ban = banOf(address, status);
    if (ban || TURNED_AWAY.has(status)) {
      refusals.begin(host, answer, { guest, forMs: retryAfterMs ?? ban?.forMs, isForAll: ban?.isForAll });
      throw new Unanswered(`${host}: HTTP ${status}`);
    }
    if (status >= 500) silences.begin(host, guest);
    if (status >= 400) throw Object.assign(new Error(`${host}: HTTP ${status}`), { status });
    if (body.length > LONG_BYTES) await forEverybody(pace)();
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

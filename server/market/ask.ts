import { resting } from '../../src/foundation/time/age';
import { HOUR } from '../../src/foundation/time/durations';
import type { Ask } from '../../src/market/exchanges/adapters/adapter';
import { withTimeLimit } from '../time-limit';
import type { Source, SourceAnswer } from '../outside/source';

const REST_MS = 60_000;
/** A source that refuses this server's country won't change its mind soon. */
const REFUSED_REST_MS = HOUR;
/** Asked too often, or by an address that it doesn't serve: asking on makes it worse. */
const TURNED_AWAY = new Set([403, 418, 429]);

function restAfter(status: number): number {
  if (status === 451) return REFUSED_REST_MS;
  return TURNED_AWAY.has(status) || status >= 500 ? REST_MS : 0;
}

/** The exchanges' answers as the client's own code reads them. A source that failed is left alone for a while. */
export function askOver(source: Source): Ask {
  const restUntil = new Map<string, number>();
  return async (url, timeoutMs) => {
    const { host } = new URL(url);
    if (resting(restUntil.get(host), REFUSED_REST_MS)) throw new Error(`${host} failed a moment ago`);
    const rest = (ms: number) => restUntil.set(host, Date.now() + ms);
    let answer: SourceAnswer;
    try {
      answer = await withTimeLimit(source({ method: 'GET', url, headers: { accept: 'application/json' } }), timeoutMs);
    } catch (error) {
      rest(REST_MS);
      throw error;
    }
    const { status, body } = answer;
    if (restAfter(status)) rest(restAfter(status));
    if (status >= 400) throw Object.assign(new Error(`${host}: HTTP ${status}`), { status });
    return JSON.parse(body.toString()) as unknown;
  };
}

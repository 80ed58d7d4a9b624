/** Sources that refuse or are silent are left alone, whoever asks next: asking on makes it worse, and costs everybody a wait. */
import { HOUR, SECOND } from '../../src/foundation/time/durations';
import { patienceOf } from './patience';
import { Rests, SILENCE_MS } from './rests';
import type { Source, SourceAnswer } from './source';

/** Asked too often, overloaded, or not for this country: that goes for every path of a host. */
const REFUSALS = new Set([418, 429, 451, 503]);
const PATIENCE_MS = 5 * SECOND;

function isShutOut(url: URL, { status, retryAfterMs }: SourceAnswer): boolean {
  const asksForRest = status >= 400 && retryAfterMs !== undefined;
  return REFUSALS.has(status) || asksForRest || status === patienceOf(url).shutsOutWith;
}

/** A connection that failed has a code of the system's; other errors say that something did come. */
function isUnreached(error: unknown): boolean {
  return typeof error === 'object' && error !== null && 'code' in error;
}

export function considerate(source: Source, patienceMs = PATIENCE_MS): Source {
  const silences = new Rests();
  const rests = new Rests();
  const refusals = new Map<string, SourceAnswer>();
  return async (request) => {
    const url = new URL(request.url);
    const { host } = url;
    const refusal = rests.has(host) && refusals.get(host);
    if (refusal) return { ...refusal, retryAfterMs: rests.left(host) };
    if (silences.has(host)) throw new Error(`${host} was silent a moment ago`);

    let silent = false;
    const timer = setTimeout(() => {
      silent = true;
      silences.begin(host, SILENCE_MS);
    }, patienceMs);
    try {
      const answer = await source(request);
      silences.end(host);
      if (isShutOut(url, answer)) {
        rests.begin(host, answer.retryAfterMs ?? (answer.status === 451 ? HOUR : undefined));
        refusals.set(host, answer);
      } else if (!rests.has(host)) {
        rests.end(host);
        refusals.delete(host);
      }
      return answer;
    } catch (error) {
      if (!silent && isUnreached(error)) silences.begin(host, SILENCE_MS);
      throw error;
    } finally {
      clearTimeout(timer);
    }
  };
}

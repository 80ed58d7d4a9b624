/** Sources that refuse or are silent are left alone, whoever asks next: asking on makes it worse, and costs everybody a wait. */
import { SECOND } from '../../src/foundation/time/durations';
import { currentClientAddress, AbandonedError } from '../requests/waiting/work';
import { detectBan, getLimitedPath, getSourceLimits } from './source-limits';
import { RefusingSources } from './refusing-sources';
import { UnreachableSources } from './unreachable-sources';
import type { FetchSource, SourceResponse } from './source';
import type { SourceThrottle } from './source-throttle';

/** Asked too often. */
const LIMITED = 429;
/** The whole source, or that page is under repair: which of them, only others can tell. So it is as good as no answer. */
const NOT_NOW = 503;
const PATIENCE_MS = 5 * SECOND;
const SHORTEST_MS = 5 * SECOND;

/**
 * A host's services begin their paths alike, or each path is one. There may be one that refuses everybody, and a stranger who
 * asks for it.
 */
function serviceOf(url: URL): string {
  return `${url.host}/${getSourceLimits(url).isPerPath ? getLimitedPath(url) : url.pathname.split('/')[1]}`;
}

/** Who is to be left alone after this answer. */
function refusing(url: URL, { status, retryAfterMs }: SourceResponse): string | null {
  const asksForRest = (status === 403 || status === LIMITED) && retryAfterMs !== undefined;
  if (asksForRest || detectBan(url, status)) return url.host;
  return status === LIMITED ? serviceOf(url) : null;
}

/** Where it said nothing: once it has counted anew, it may have time again. */
function restAfter(url: URL, { status, retryAfterMs }: SourceResponse) {
  const { forMs, isForAll } = detectBan(url, status) ?? {};
  return { forMs: retryAfterMs ?? forMs, firstMs: Math.max(SHORTEST_MS, getSourceLimits(url).spanMs), isForAll };
}

/** As of the system or of a time limit; other errors say that something did come. */
function hasCode(error: unknown): boolean {
  return typeof error === 'object' && error !== null && 'code' in error;
}

interface How {
  /** When somebody who answers nobody counts as silent. */
  patienceMs?: number;
  unhurried?: SourceThrottle | undefined;
}

export function withCircuitBreaker(
  source: FetchSource,
  { patienceMs = PATIENCE_MS, unhurried }: How = {},
): FetchSource {
  const silences = new UnreachableSources();
  const refusals = new RefusingSources();
  /** By service: those who wait for an answer, each until he takes it for silent. */
  const waits = new Map<string, Set<NodeJS.Timeout>>();
  const refusalOf = (names: readonly string[], guest?: string): SourceResponse | undefined => {
    for (const name of names) {
      const refusal = refusals.find(name, guest);
      if (refusal) return refusal;
      if (silences.has(name, guest)) throw new Error(`${name} was silent a moment ago`);
    }
    return undefined;
  };
  return async (request) => {
    const url = new URL(request.url);
    const service = serviceOf(url);
    const names = [url.host, service];
    const guest = currentClientAddress();
    const refusal = refusalOf(names, guest);
    if (refusal) return refusal;
    if (unhurried) {
      await unhurried.waitForCapacity(url, request.waitMs);
      // Others may have been refused meanwhile.
      const since = refusalOf(names, guest);
      if (since) return since;
    }

    let isReached = false;
    let isSilent = false;
    const timer = setTimeout(() => {
      isSilent = true;
      // Where no way leads there, that doesn't lie in the question.
      if (isReached) silences.begin(service, guest);
      else silences.begin(service);
    }, patienceMs);
    const waiting = waits.get(service) ?? new Set();
    waits.set(service, waiting.add(timer));
    // Who answers others isn't silent: a stranger may have asked for what takes long, or is too long.
    const onBegun = (): void => {
      clearTimeout(timer);
      waiting.delete(timer);
      for (const wait of waiting) wait.refresh();
    };
    const heard = (): void => {
      onBegun();
      for (const name of names) silences.end(name);
    };
    try {
      const answer = await source({ ...request, onConnected: () => (isReached = true), onResponseStart: onBegun });
      if (answer.status === NOT_NOW) {
        silences.begin(service, guest);
        return answer;
      }
      heard();
      const refused = refusing(url, answer);
      if (!refused) {
        for (const name of names) refusals.end(name, guest);
        return answer;
      }
      refusals.begin(refused, answer, { guest, ...restAfter(url, answer) });
      return refusals.find(refused, guest) ?? answer;
    } catch (error) {
      // It was broken off here, which says nothing of the source.
      if (error instanceof AbandonedError) throw error;
      if (!hasCode(error)) heard();
      else if (!isReached && !isSilent) silences.begin(url.host);
      throw error;
    } finally {
      clearTimeout(timer);
      waiting.delete(timer);
      if (waiting.size === 0 && waits.get(service) === waiting) waits.delete(service);
    }
  };
}

/**
 * Stops sending requests to a data source for a while after it has refused them or not responded. More requests would
 * prolong a ban, and every client would wait for a timeout.
 */
import { SECOND } from '../../src/foundation/time/durations';
import { getCurrentClientNetwork, ClientsDisconnectedError } from '../requests/load-control/server-task';
import { detectDataSourceBan, getPathWithOwnRateLimit, getDataSourceRateLimits } from './source-limits';
import { RefusingDataSourceTracker } from './data-source-refusal-tracker';
import { UnreachableDataSourceTracker } from './unreachable-data-source-tracker';
import type { DataSourceFetcher, DataSourceResponse } from './source';
import type { DataSourceThrottle } from './source-throttle';

const TOO_MANY_REQUESTS = 429;
/**
 * The HTTP status of a data source that is temporarily unavailable. Perhaps only the requested page is affected, so at
 * first only the client that requested this page has to wait before its next request.
 */
const SERVICE_UNAVAILABLE = 503;
const RESPONSE_TIMEOUT_MS = 5 * SECOND;
const MIN_BACKOFF_MS = 5 * SECOND;

/**
 * Returns the name of the part of a data source to which a URL belongs, such as the host with the first part of the
 * path. Each part has its own back-off, because a single path may refuse every request.
 */
function getServiceName(url: URL): string {
  return `${url.host}/${getDataSourceRateLimits(url).isPerPath ? getPathWithOwnRateLimit(url) : url.pathname.split('/')[1]}`;
}

/** Returns the host or service that has refused the request with this response; null if the request wasn't refused. */
function findRefusingName(url: URL, { status, retryAfterMs }: DataSourceResponse): string | null {
  const hasRetryAfter = (status === 403 || status === TOO_MANY_REQUESTS) && retryAfterMs !== undefined;
  if (hasRetryAfter || detectDataSourceBan(url, status)) return url.host;
  return status === TOO_MANY_REQUESTS ? getServiceName(url) : null;
}

/**
 * Returns how long to wait after a refusal. If neither the response nor the kind of ban determines the time, the first
 * wait is as long as the time window of the rate limit, but at least 5 seconds.
 */
function getBackoffOptions(url: URL, { status, retryAfterMs }: DataSourceResponse) {
  const { forMs, isForAll } = detectDataSourceBan(url, status) ?? {};
  return {
    forMs: retryAfterMs ?? forMs,
    firstMs: Math.max(MIN_BACKOFF_MS, getDataSourceRateLimits(url).spanMs),
    isForAll,
  };
}

/**
 * Whether a request failed because there was no connection, or no complete response in time. Such errors have a `code`;
 * the error for a response that broke off has none.
 */
function isConnectionError(error: unknown): boolean {
  return typeof error === 'object' && error !== null && 'code' in error;
}

interface CircuitBreakerOptions {
  /** After how many milliseconds a service that responds to no request counts as unreachable. */
  timeoutMs?: number;
  throttle?: DataSourceThrottle | undefined;
}

export function withCircuitBreaker(
  source: DataSourceFetcher,
  { timeoutMs = RESPONSE_TIMEOUT_MS, throttle }: CircuitBreakerOptions = {},
): DataSourceFetcher {
  const unreachableSources = new UnreachableDataSourceTracker();
  const refusingSources = new RefusingDataSourceTracker();
  /**
   * The running timeouts of each service. When the service responds to one request, the timeouts of its other requests
   * begin anew.
   */
  const timersByService = new Map<string, Set<NodeJS.Timeout>>();
  const findRefusal = (names: readonly string[], client?: string): DataSourceResponse | undefined => {
    for (const name of names) {
      const refusal = refusingSources.find(name, client);
      if (refusal) return refusal;
      if (unreachableSources.has(name, client)) throw new Error(`${name} was silent a moment ago`);
    }
    return undefined;
  };
  return async (request) => {
    const url = new URL(request.url);
    const service = getServiceName(url);
    const names = [url.host, service];
    const client = getCurrentClientNetwork();
    const refusal = findRefusal(names, client);
    if (refusal) return refusal;
    if (throttle) {
      await throttle.waitForCapacity(url, request.waitMs);
      // Other requests may have been refused while this one waited.
      const laterRefusal = findRefusal(names, client);
      if (laterRefusal) return laterRefusal;
    }

    let isConnected = false;
    let hasTimedOut = false;
    const timer = setTimeout(() => {
      hasTimedOut = true;
      // If there was no connection at all, the cause can't be this client's request, so the service counts as
      // unreachable for all clients.
      if (isConnected) unreachableSources.add(service, client);
      else unreachableSources.add(service);
    }, timeoutMs);
    const timers = timersByService.get(service) ?? new Set();
    timersByService.set(service, timers.add(timer));
    // A response shows that the service is reachable. The timeouts of its other requests therefore begin anew, because
    // they may only be waiting for something that takes long.
    const onResponseStart = (): void => {
      clearTimeout(timer);
      timers.delete(timer);
      for (const otherTimer of timers) otherTimer.refresh();
    };
    const onResponse = (): void => {
      onResponseStart();
      for (const name of names) unreachableSources.clear(name);
    };
    try {
      const answer = await source({
        ...request,
        onConnected: () => (isConnected = true),
        onResponseStart,
      });
      if (answer.status === SERVICE_UNAVAILABLE) {
        unreachableSources.add(service, client);
        return answer;
      }
      onResponse();
      const refusingName = findRefusingName(url, answer);
      if (!refusingName) {
        for (const name of names) refusingSources.clear(name, client);
        return answer;
      }
      refusingSources.add(refusingName, answer, { client, ...getBackoffOptions(url, answer) });
      return refusingSources.find(refusingName, client) ?? answer;
    } catch (error) {
      // This server has cancelled the request itself, which says nothing about the data source.
      if (error instanceof ClientsDisconnectedError) throw error;
      if (!isConnectionError(error)) onResponse();
      else if (!isConnected && !hasTimedOut) unreachableSources.add(url.host);
      throw error;
    } finally {
      clearTimeout(timer);
      timers.delete(timer);
      if (timers.size === 0 && timersByService.get(service) === timers) timersByService.delete(service);
    }
  };
}

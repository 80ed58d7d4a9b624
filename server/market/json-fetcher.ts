import type { FetchJson } from '../../src/market/exchanges/adapters/adapter';
import { withTimeout } from '../../src/foundation/time/waiting';
import { createEventLoopYielder } from '../database/event-loop-yielder';
import { detectDataSourceBan } from '../data-sources/source-limits';
import { RefusingDataSourceTracker } from '../data-sources/data-source-refusal-tracker';
import { UnreachableDataSourceTracker } from '../data-sources/unreachable-data-source-tracker';
import type { DataSourceFetcher, DataSourceResponse } from '../data-sources/source';
import { HttpError } from '../requests/kit/http-error';
import {
  getCurrentClientNetwork,
  runEvenIfClientDisconnects,
  ClientsDisconnectedError,
} from '../requests/load-control/server-task';

/** The statuses for "not allowed" and "too many requests". Further requests would only prolong a ban. */
const REFUSED_STATUSES = new Set([403, 429]);

/**
 * The data source didn't respond or refused the request, or no request was sent to it. This error says nothing about
 * whether the requested data exists.
 */
export class DataSourceUnavailableError extends Error {}

/**
 * Before the server parses a response longer than this, it processes other requests, because parsing takes a
 * millisecond or more. The response is parsed even if the client has disconnected, because the next client will need
 * the data, too.
 */
const LARGE_RESPONSE_BYTES = 32 * 1024;

const headers = { accept: 'application/json' };
/**
 * How long a client's request may wait for the rate limit of its data source before it fails. The time is short,
 * because an average can do without a single exchange. The server's own requests wait longer.
 */
const MAX_THROTTLE_WAIT_MS = 300;

/**
 * Returns a function that fetches JSON for the exchange adapters, which the server shares with the app. If a data
 * source is unreachable or refuses a request, further requests to it fail at once for a while, at first usually only
 * those of the same client.
 */
export function createJsonFetcher(source: DataSourceFetcher): FetchJson {
  const refusingSources = new RefusingDataSourceTracker();
  const unreachableSources = new UnreachableDataSourceTracker();
  return async (url, timeoutMs) => {
    const parsedUrl = new URL(url);
    const { host } = parsedUrl;
    const client = getCurrentClientNetwork();
    if (refusingSources.find(host, client) || unreachableSources.has(host, client))
      throw new DataSourceUnavailableError(`${host} failed a moment ago`);
    let response: DataSourceResponse;
    try {
      response = await withTimeout(source({ method: 'GET', url, headers, waitMs: MAX_THROTTLE_WAIT_MS }), timeoutMs);
    } catch (error) {
      // The request was never sent, because the data source's limit was reached or the client has disconnected.
      if (error instanceof HttpError || error instanceof ClientsDisconnectedError) throw error;
      unreachableSources.add(host, client);
      throw new DataSourceUnavailableError(`${host} did not answer`, { cause: error });
    }
    const { status, body, retryAfterMs } = response;
    const ban = detectDataSourceBan(parsedUrl, status);
    if (ban || REFUSED_STATUSES.has(status)) {
      refusingSources.add(host, response, {
        client,
        forMs: retryAfterMs ?? ban?.forMs,
        isForAll: ban?.isForAll,
      });
      throw new DataSourceUnavailableError(`${host}: HTTP ${status}`);
    }
    if (status >= 500) unreachableSources.add(host, client);
    if (status >= 400) throw Object.assign(new Error(`${host}: HTTP ${status}`), { status });
    if (body.length > LARGE_RESPONSE_BYTES) await runEvenIfClientDisconnects(createEventLoopYielder)();
    try {
      const json = JSON.parse(body.toString()) as unknown;
      refusingSources.clear(host, client);
      return json;
    } catch (error) {
      // The response is a web page instead of JSON, for example from a service that protects the data source from too
      // many requests.
      refusingSources.add(host, response, { client });
      throw error;
    }
  };
}

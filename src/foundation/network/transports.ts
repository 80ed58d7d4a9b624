/**
 * The two ways to send a request: directly, and through the app server's relay. Both record their successes and
 * failures for the choice of the route.
 */
import { getErrorMessage } from '../helpers';
import { T, appendReason } from '../i18n';
import { native, callNativeWithTimeout, type NativeCallResult } from '../native';
import { isSimulatedMarket, canRequestThroughRelay } from './hosts';
import {
  recordDirectRequestSuccess,
  recordDirectRequestFailure,
  getUrlHost,
  recordRelayRequestSuccess,
  recordRelayRequestFailure,
  route,
  recordSourceUnreachableByRelay,
} from './route';
import { QZ } from '../qz';
import { sendToServerWithinRateLimit, isRateLimitedServerUrl } from './rate-limits';
import { getValueAtPath } from '../type-guards';

/**
 * An HTTP response of any status. A request throws an error if there is no response, or if the relay responds with an
 * error of its own.
 */
export interface HttpResponse {
  status: number;
  text: string | null;
}

export type RequestHeaders = Readonly<Record<string, string>>;

export interface OutgoingRequest {
  method: string;
  url: string;
  /** The headers of the request. Null for a plain GET, which then needs no CORS preflight. */
  headers: RequestHeaders | null;
  body: string;
  /** Makes the relay fetch the data from its source instead of answering from its cache. */
  fresh?: boolean;
  /**
   * Whether a request through the relay waits until the rate limit allows it, instead of failing at once. Set when no
   * other route is available.
   */
  canWait?: boolean;
  /**
   * Set if the app server's rate limit refused the request, either at once or after the request had waited. The data
   * source doesn't count as unreachable then.
   */
  throttled?: 'at once' | 'after a wait';
}

/**
 * Headers that are left out when a browser sends the request. The browser either doesn't let a page set them, or would
 * first ask the data source for permission (CORS preflight).
 */
const FORBIDDEN_BROWSER_HEADERS = new Set(['origin', 'referer', 'soapaction', 'user-agent']);
/** Headers that the relay passes on to the data source. */
const FORWARDED_HEADERS = new Set(['accept', 'accept-language', 'content-type', 'origin', 'referer', 'soapaction']);
const RELAY_STATUSES = new Set([404, 405, 429, 502, 503, 504]);
const SOURCE_STATUSES = new Set([429, 502, 503, 504]);
/** The statuses with which a data source says that it has no such resource. The data source is reachable then. */
const NOT_FOUND_STATUSES = new Set([404, 405]);
/**
 * The timeout for each address of the app server except the last one, for which the request's whole timeout applies.
 */
const ADDRESS_TIMEOUT_MS = 5000;

/**
 * Thrown when the relay responds with an error of its own instead of the data source's response. `isSourceError` is
 * true if the app server works, but couldn't get the data from its source or refused the request because of a rate
 * limit.
 */
class RelayError extends Error {
  constructor(
    status: number,
    readonly isSourceError: boolean,
  ) {
    super(`${T('Сервер приложения не получил данные')} (${status})`);
  }
}

function createConnectionError(reason: string | null): Error {
  return new Error(appendReason(T('Нет соединения'), reason));
}

function filterHeaders(headers: RequestHeaders, isKept: (name: string) => boolean): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).filter(([name]) => isKept(name.toLowerCase())));
}

function parseNativeResponse(response: NativeCallResult): HttpResponse {
  if (response.status < 0) throw createConnectionError(response.text);
  return response;
}

async function fetchInBrowser(outgoing: OutgoingRequest, timeoutMs: number): Promise<HttpResponse> {
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(new Error(`timeout ${Math.round(timeoutMs / 1000)} s`)), timeoutMs);
  try {
    const response = await fetch(outgoing.url, {
      method: outgoing.method,
      headers: filterHeaders(outgoing.headers ?? {}, (name) => !FORBIDDEN_BROWSER_HEADERS.has(name)),
      body: outgoing.body || null,
      cache: 'no-store',
      signal: abort.signal,
    });
    return { status: response.status, text: await response.text() };
  } catch (error) {
    throw createConnectionError(getErrorMessage(error));
  } finally {
    clearTimeout(timer);
  }
}

async function send(outgoing: OutgoingRequest, timeoutMs: number): Promise<HttpResponse> {
  if (isSimulatedMarket() && canRequestThroughRelay(outgoing.url))
    throw createConnectionError(getUrlHost(outgoing.url));
  if (outgoing.headers === null && native.available)
    return parseNativeResponse(await callNativeWithTimeout(timeoutMs, 'http', outgoing.url, timeoutMs));
  if (native.has('httpEx')) {
    const headers = JSON.stringify(outgoing.headers ?? {});
    return parseNativeResponse(
      await callNativeWithTimeout(
        timeoutMs,
        'httpEx',
        outgoing.method,
        outgoing.url,
        headers,
        outgoing.body,
        timeoutMs,
      ),
    );
  }
  return fetchInBrowser(outgoing, timeoutMs);
}

export async function requestDirectly(outgoing: OutgoingRequest, timeoutMs: number): Promise<HttpResponse> {
  const host = getUrlHost(outgoing.url);
  const startedAt = performance.now();
  try {
    const response = await (isRateLimitedServerUrl(outgoing.url)
      ? sendToServerWithinRateLimit(outgoing.url, () => send(outgoing, timeoutMs))
      : send(outgoing, timeoutMs));
    recordDirectRequestSuccess(host, performance.now() - startedAt);
    return response;
  } catch (error) {
    recordDirectRequestFailure(host);
    throw error;
  }
}

function createRelayHeaders(outgoing: OutgoingRequest): Record<string, string> {
  const forwarded = filterHeaders(outgoing.headers ?? {}, (name) => FORWARDED_HEADERS.has(name));
  const headers: Record<string, string> = {};
  if (Object.keys(forwarded).length > 0) headers['X-Relay-Headers'] = JSON.stringify(forwarded);
  if (QZ.app?.version) headers['X-App-Version'] = QZ.app.version;
  if (outgoing.method === 'POST') headers['Content-Type'] = 'text/plain; charset=utf-8';
  return headers;
}

/**
 * The status that the data source returned, which the relay reports in its response body. Null if the body contains
 * none.
 */
function parseSourceStatus(text: string | null): number | null {
  try {
    const status = getValueAtPath(JSON.parse(text ?? ''), 'status');
    return typeof status === 'number' ? status : null;
  } catch {
    return null;
  }
}

async function requestThroughRelayAt(
  outgoing: OutgoingRequest,
  timeoutMs: number,
  address: string,
): Promise<HttpResponse> {
  const url = `${address}/v1/relay?u=${encodeURIComponent(outgoing.url)}${outgoing.fresh ? '&fresh=1' : ''}`;
  const method = outgoing.method === 'POST' ? 'POST' : 'GET';
  const headers = createRelayHeaders(outgoing);
  const plain = method === 'GET' && !('X-Relay-Headers' in headers) && !native.has('httpEx');
  const relayRequest = { method, url, headers: plain ? null : headers, body: plain ? '' : outgoing.body };
  const { canWait: waits = false } = outgoing;
  const response = await sendToServerWithinRateLimit(url, () => send(relayRequest, timeoutMs), {
    source: getUrlHost(outgoing.url),
    waits,
  });
  if (!RELAY_STATUSES.has(response.status)) return response;
  const status = parseSourceStatus(response.text);
  if (status !== null && NOT_FOUND_STATUSES.has(status)) return { status, text: null };
  if (response.status === 429) outgoing.throttled = waits ? 'after a wait' : 'at once';
  const markup = /^\s*</.test(response.text ?? '');
  throw new RelayError(response.status, SOURCE_STATUSES.has(response.status) && !markup);
}

/**
 * Tries the app server's addresses one after the other. When the server can't reach the data source, the other
 * addresses aren't tried, because they lead to the same server.
 */
export async function requestThroughRelay(outgoing: OutgoingRequest, timeoutMs: number): Promise<HttpResponse> {
  const host = getUrlHost(outgoing.url);
  const startedAt = performance.now();
  const addresses = QZ.server?.tryBases() ?? [];
  let failure: unknown = createConnectionError(null);
  for (const [i, address] of addresses.entries()) {
    try {
      const last = i === addresses.length - 1;
      const response = await requestThroughRelayAt(
        outgoing,
        last ? timeoutMs : Math.min(timeoutMs, ADDRESS_TIMEOUT_MS),
        address,
      );
      // If the server was considered unreachable, a ping tells the rest of the app at once that the server answers
      // again.
      if (route.relayFails > 0) void QZ.server?.ping(true);
      recordRelayRequestSuccess(host, performance.now() - startedAt);
      QZ.server?.baseOk(address);
      return response;
    } catch (error) {
      if (error instanceof RelayError && error.isSourceError) {
        recordSourceUnreachableByRelay(host);
        throw error;
      }
      QZ.server?.baseFailed(address);
      failure = error;
    }
  }
  recordRelayRequestFailure();
  throw failure;
}

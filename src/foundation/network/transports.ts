/**
 * The two ways to send a request: directly, and through the app server's relay. Both record their successes and
 * failures for the choice of the route.
 */
import { errorMessage } from '../helpers';
import { T, withReason } from '../i18n';
import { native, nativeTimed, type BridgeResult } from '../native';
import { isSimulatedMarket, relayable } from './hosts';
import {
  recordDirectSuccess,
  recordDirectFailure,
  getUrlHost,
  recordRelaySuccess,
  relayFailed,
  route,
  recordSourceFailure,
} from './route';
import { QZ } from '../qz';
import { sendThroughQueue, hasRateLimit } from './rate-limits';
import { valueAtPath } from '../type-guards';

/** An HTTP response of any status. Only a request without a response throws. */
export interface HttpResult {
  status: number;
  text: string | null;
}

export type RequestHeaders = Readonly<Record<string, string>>;

export interface OutgoingRequest {
  method: string;
  url: string;
  /** Null for a plain GET, which then needs no CORS preflight. */
  headers: RequestHeaders | null;
  body: string;
  /** The relay fetches from the data source instead of answering from its cache. */
  fresh?: boolean;
  /** The request may wait for a rate limit, because no other route is left. */
  waits?: boolean;
  /** The app server's rate limit has refused the request; this says nothing about the data source. */
  throttled?: 'at once' | 'after a wait';
}

/** Headers that a browser doesn't let a page set. */
const HOST_ONLY = new Set(['origin', 'referer', 'soapaction', 'user-agent']);
/** Headers that the relay passes on to the data source. */
const FORWARDED = new Set(['accept', 'accept-language', 'content-type', 'origin', 'referer', 'soapaction']);
const RELAY_STATUSES = new Set([404, 405, 429, 502, 503, 504]);
const SOURCE_STATUSES = new Set([429, 502, 503, 504]);
/** The data source responds, but has no such resource. */
const ABSENT = new Set([404, 405]);
/** The timeout of an address of the app server while another address is left to try. */
const ADDRESS_MS = 5000;

/** The relay responded with an error of its own instead of the data source's response. */
class RelayFailure extends Error {
  constructor(
    status: number,
    readonly ofSource: boolean,
  ) {
    super(`${T('Сервер приложения не получил данные')} (${status})`);
  }
}

function disconnected(reason: string | null): Error {
  return new Error(withReason(T('Нет соединения'), reason));
}

function pick(headers: RequestHeaders, isKept: (name: string) => boolean): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).filter(([name]) => isKept(name.toLowerCase())));
}

function fromHost(response: BridgeResult): HttpResult {
  if (response.status < 0) throw disconnected(response.text);
  return response;
}

async function fromBrowser(outgoing: OutgoingRequest, timeoutMs: number): Promise<HttpResult> {
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(new Error(`timeout ${Math.round(timeoutMs / 1000)} s`)), timeoutMs);
  try {
    const response = await fetch(outgoing.url, {
      method: outgoing.method,
      headers: pick(outgoing.headers ?? {}, (name) => !HOST_ONLY.has(name)),
      body: outgoing.body || null,
      cache: 'no-store',
      signal: abort.signal,
    });
    return { status: response.status, text: await response.text() };
  } catch (error) {
    throw disconnected(errorMessage(error));
  } finally {
    clearTimeout(timer);
  }
}

async function send(outgoing: OutgoingRequest, timeoutMs: number): Promise<HttpResult> {
  if (isSimulatedMarket() && relayable(outgoing.url)) throw disconnected(getUrlHost(outgoing.url));
  if (outgoing.headers === null && native.available)
    return fromHost(await nativeTimed(timeoutMs, 'http', outgoing.url, timeoutMs));
  if (native.has('httpEx')) {
    const headers = JSON.stringify(outgoing.headers ?? {});
    return fromHost(
      await nativeTimed(timeoutMs, 'httpEx', outgoing.method, outgoing.url, headers, outgoing.body, timeoutMs),
    );
  }
  return fromBrowser(outgoing, timeoutMs);
}

export async function direct(outgoing: OutgoingRequest, timeoutMs: number): Promise<HttpResult> {
  const host = getUrlHost(outgoing.url);
  const startedAt = performance.now();
  try {
    const response = await (hasRateLimit(outgoing.url)
      ? sendThroughQueue(outgoing.url, () => send(outgoing, timeoutMs))
      : send(outgoing, timeoutMs));
    recordDirectSuccess(host, performance.now() - startedAt);
    return response;
  } catch (error) {
    recordDirectFailure(host);
    throw error;
  }
}

function relayHeaders(outgoing: OutgoingRequest): Record<string, string> {
  const forwarded = pick(outgoing.headers ?? {}, (name) => FORWARDED.has(name));
  const headers: Record<string, string> = {};
  if (Object.keys(forwarded).length > 0) headers['X-Relay-Headers'] = JSON.stringify(forwarded);
  if (QZ.app?.version) headers['X-App-Version'] = QZ.app.version;
  if (outgoing.method === 'POST') headers['Content-Type'] = 'text/plain; charset=utf-8';
  return headers;
}

/** The status that the data source returned, which the relay reports in its response body. */
function ofSource(text: string | null): number | null {
  try {
    const status = valueAtPath(JSON.parse(text ?? ''), 'status');
    return typeof status === 'number' ? status : null;
  } catch {
    return null;
  }
}

async function viaRelay(outgoing: OutgoingRequest, timeoutMs: number, address: string): Promise<HttpResult> {
  const url = `${address}/v1/relay?u=${encodeURIComponent(outgoing.url)}${outgoing.fresh ? '&fresh=1' : ''}`;
  const method = outgoing.method === 'POST' ? 'POST' : 'GET';
  const headers = relayHeaders(outgoing);
  const plain = method === 'GET' && !('X-Relay-Headers' in headers) && !native.has('httpEx');
  const relayRequest = { method, url, headers: plain ? null : headers, body: plain ? '' : outgoing.body };
  const { waits = false } = outgoing;
  const response = await sendThroughQueue(url, () => send(relayRequest, timeoutMs), {
    source: getUrlHost(outgoing.url),
    waits,
  });
  if (!RELAY_STATUSES.has(response.status)) return response;
  const status = ofSource(response.text);
  if (status !== null && ABSENT.has(status)) return { status, text: null };
  if (response.status === 429) outgoing.throttled = waits ? 'after a wait' : 'at once';
  const markup = /^\s*</.test(response.text ?? '');
  throw new RelayFailure(response.status, SOURCE_STATUSES.has(response.status) && !markup);
}

/**
 * Tries the app server's addresses one after the other. When the server can't reach the data source, the other
 * addresses aren't tried, because they lead to the same server.
 */
export async function requestThroughRelay(outgoing: OutgoingRequest, timeoutMs: number): Promise<HttpResult> {
  const host = getUrlHost(outgoing.url);
  const startedAt = performance.now();
  const addresses = QZ.server?.tryBases() ?? [];
  let failure: unknown = disconnected(null);
  for (const [i, address] of addresses.entries()) {
    try {
      const last = i === addresses.length - 1;
      const response = await viaRelay(outgoing, last ? timeoutMs : Math.min(timeoutMs, ADDRESS_MS), address);
      // The server was considered unreachable: a ping tells the rest of the app at once that it isn't.
      if (route.relayFails > 0) void QZ.server?.ping(true);
      recordRelaySuccess(host, performance.now() - startedAt);
      QZ.server?.baseOk(address);
      return response;
    } catch (error) {
      if (error instanceof RelayFailure && error.ofSource) {
        recordSourceFailure(host);
        throw error;
      }
      QZ.server?.baseFailed(address);
      failure = error;
    }
  }
  relayFailed();
  throw failure;
}

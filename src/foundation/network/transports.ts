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

function pick(headers: RequestHeaders, keep: (name: string) => boolean): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).filter(([name]) => keep(name.toLowerCase())));
}

function fromHost(answer: BridgeResult): HttpResult {
  if (answer.status < 0) throw disconnected(answer.text);
  return answer;
}

async function fromBrowser(out: OutgoingRequest, ms: number): Promise<HttpResult> {
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(new Error(`timeout ${Math.round(ms / 1000)} s`)), ms);
  try {
    const answer = await fetch(out.url, {
      method: out.method,
      headers: pick(out.headers ?? {}, (name) => !HOST_ONLY.has(name)),
      body: out.body || null,
      cache: 'no-store',
      signal: abort.signal,
    });
    return { status: answer.status, text: await answer.text() };
  } catch (error) {
    throw disconnected(errorMessage(error));
  } finally {
    clearTimeout(timer);
  }
}

async function send(out: OutgoingRequest, ms: number): Promise<HttpResult> {
  if (isSimulatedMarket() && relayable(out.url)) throw disconnected(getUrlHost(out.url));
  if (out.headers === null && native.available) return fromHost(await nativeTimed(ms, 'http', out.url, ms));
  if (native.has('httpEx')) {
    const headers = JSON.stringify(out.headers ?? {});
    return fromHost(await nativeTimed(ms, 'httpEx', out.method, out.url, headers, out.body, ms));
  }
  return fromBrowser(out, ms);
}

export async function direct(out: OutgoingRequest, ms: number): Promise<HttpResult> {
  const host = getUrlHost(out.url);
  const began = performance.now();
  try {
    const answer = await (hasRateLimit(out.url) ? sendThroughQueue(out.url, () => send(out, ms)) : send(out, ms));
    recordDirectSuccess(host, performance.now() - began);
    return answer;
  } catch (error) {
    recordDirectFailure(host);
    throw error;
  }
}

function relayHeaders(out: OutgoingRequest): Record<string, string> {
  const forwarded = pick(out.headers ?? {}, (name) => FORWARDED.has(name));
  const headers: Record<string, string> = {};
  if (Object.keys(forwarded).length > 0) headers['X-Relay-Headers'] = JSON.stringify(forwarded);
  if (QZ.app?.version) headers['X-App-Version'] = QZ.app.version;
  if (out.method === 'POST') headers['Content-Type'] = 'text/plain; charset=utf-8';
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

async function viaRelay(out: OutgoingRequest, ms: number, address: string): Promise<HttpResult> {
  const url = `${address}/v1/relay?u=${encodeURIComponent(out.url)}${out.fresh ? '&fresh=1' : ''}`;
  const method = out.method === 'POST' ? 'POST' : 'GET';
  const headers = relayHeaders(out);
  const plain = method === 'GET' && !('X-Relay-Headers' in headers) && !native.has('httpEx');
  const asking = { method, url, headers: plain ? null : headers, body: plain ? '' : out.body };
  const { waits = false } = out;
  const answer = await sendThroughQueue(url, () => send(asking, ms), { source: getUrlHost(out.url), waits });
  if (!RELAY_STATUSES.has(answer.status)) return answer;
  const status = ofSource(answer.text);
  if (status !== null && ABSENT.has(status)) return { status, text: null };
  if (answer.status === 429) out.throttled = waits ? 'after a wait' : 'at once';
  const markup = /^\s*</.test(answer.text ?? '');
  throw new RelayFailure(answer.status, SOURCE_STATUSES.has(answer.status) && !markup);
}

/**
 * Tries the app server's addresses one after the other. When the server can't reach the data source, the other
 * addresses aren't tried, because they lead to the same server.
 */
export async function requestThroughRelay(out: OutgoingRequest, ms: number): Promise<HttpResult> {
  const host = getUrlHost(out.url);
  const began = performance.now();
  const addresses = QZ.server?.tryBases() ?? [];
  let failure: unknown = disconnected(null);
  for (const [i, address] of addresses.entries()) {
    try {
      const last = i === addresses.length - 1;
      const answer = await viaRelay(out, last ? ms : Math.min(ms, ADDRESS_MS), address);
      // The server was considered unreachable: a ping tells the rest of the app at once that it isn't.
      if (route.relayFails > 0) void QZ.server?.ping(true);
      recordRelaySuccess(host, performance.now() - began);
      QZ.server?.baseOk(address);
      return answer;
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

/**
 * Network requests for market data and to the app server. For each request a route is chosen: direct, or through the
 * app server's relay.
 */
import { isCoolingDown } from './time/age';
import { HOUR, MINUTE } from './time/durations';
import { T } from './i18n';
import { native } from './native';
import type { ErrorCode } from './network/error-codes';
import {
  resetRouteCooldownsAndStatistics,
  resetRouteCooldowns,
  getUrlHost,
  isDataSourceUnreachable,
  route,
  markDataSourceUnreachable,
  type NetworkRoute,
} from './network/route';
import { resetRateLimits, isThrottledByServer } from './network/rate-limits';
import {
  requestDirectly,
  requestThroughRelay,
  type RequestHeaders,
  type HttpResponse,
  type OutgoingRequest,
} from './network/transports';
import { emit, on } from './bus';
import { QZ } from './qz';
import { getValueAtPath, stringOrEmpty } from './type-guards';

export interface NetGetOptions {
  /** Makes the relay fetch the data from its source instead of answering from its cache. */
  fresh?: boolean;
  /** Whether to try the direct route before the relay. Used for data that changes too fast for the relay's cache. */
  direct?: boolean;
}

/** The error for an HTTP response of status 400 or above, with the response's details. */
export interface ResponseError extends Error {
  status?: number;
  code?: ErrorCode;
  retryAfter?: number;
  body?: unknown;
}

type SendRequest = (ms: number) => Promise<HttpResponse>;

/**
 * The maximum timeout in milliseconds of a first attempt that goes through the relay or belongs to a hedged request. It
 * leaves time for a second attempt by the other route.
 */
const FIRST_RELAY_MS = 9000;
/** The maximum timeout in milliseconds of the direct route if the caller has asked to try it before the relay. */
const FIRST_DIRECT_MS = 8000;

/**
 * Sends a hedged request: the second route starts after `delay` milliseconds, or at once when the first route fails.
 * The first response wins.
 */
function sendHedgedRequest(
  senders: Record<NetworkRoute, SendRequest>,
  first: NetworkRoute,
  ms: number,
  delay: number,
): Promise<HttpResponse> {
  const second: NetworkRoute = first === 'direct' ? 'server' : 'direct';
  return new Promise((response, fail) => {
    const failures: Partial<Record<NetworkRoute, unknown>> = {};
    let done = false;
    let isSecondStarted = false;
    const start = (routeName: NetworkRoute, limit: number): void => {
      senders[routeName](limit).then(
        (result) => {
          done = true;
          clearTimeout(timer);
          response(result);
        },
        (error: unknown) => {
          failures[routeName] = error;
          if ('server' in failures && 'direct' in failures) fail(failures.direct as Error);
          else startSecond();
        },
      );
    };
    const startSecond = (): void => {
      if (done || isSecondStarted) return;
      isSecondStarted = true;
      clearTimeout(timer);
      start(second, ms);
    };
    const timer = setTimeout(startSecond, delay);
    start(first, Math.min(ms, FIRST_RELAY_MS));
  });
}

/**
 * Sends a request by the route `first`, either directly or through the app server's relay, and by the other route if
 * this fails. If both fail, the direct route's error is thrown, because it is more specific.
 */
async function tryRoutesInOrder(
  senders: Record<NetworkRoute, SendRequest>,
  first: NetworkRoute,
  firstMs: number,
  ms: number,
): Promise<HttpResponse> {
  const failures: Partial<Record<NetworkRoute, unknown>> = {};
  const order: [NetworkRoute, number][] = [
    [first, firstMs],
    [first === 'direct' ? 'server' : 'direct', ms],
  ];
  for (const [routeName, timeoutMs] of order) {
    try {
      return await senders[routeName](timeoutMs);
    } catch (error) {
      failures[routeName] = error;
    }
  }
  throw failures.direct;
}

/**
 * Sends a request by the best route. After a data source couldn't be reached by any route, requests to it fail at once
 * for a while.
 */
async function sendRequest(outgoing: OutgoingRequest, ms: number, directFirst = false): Promise<HttpResponse> {
  if (globalThis.navigator?.onLine === false || isDataSourceUnreachable(outgoing.url))
    throw new Error(T('Нет соединения'));
  try {
    return await sendByBestRoute(outgoing, ms, directFirst);
  } catch (error) {
    if (!outgoing.throttled) markDataSourceUnreachable(outgoing.url);
    if (outgoing.throttled !== 'at once') throw error;
    outgoing.canWait = true;
    return requestThroughRelay(outgoing, ms).catch(() => {
      throw error;
    });
  }
}

async function sendByBestRoute(outgoing: OutgoingRequest, ms: number, directFirst: boolean): Promise<HttpResponse> {
  if (!route.relayable(outgoing.url)) return requestDirectly(outgoing, ms);
  const host = getUrlHost(outgoing.url);
  const now = Date.now();
  const isDirectCoolingDown = isCoolingDown(route.directDown.get(host), HOUR);
  outgoing.canWait = isDirectCoolingDown || route.mode() === 'server';
  const senders = {
    server: (timeoutMs: number) => requestThroughRelay(outgoing, timeoutMs),
    direct: (timeoutMs: number) => requestDirectly(outgoing, timeoutMs),
  };
  if (route.mode() === 'server') return requestThroughRelay(outgoing, ms);
  if (directFirst) return tryRoutesInOrder(senders, 'direct', Math.min(ms, FIRST_DIRECT_MS), ms);

  const isRelayCoolingDown =
    [route.relayDownUntil, route.hostSkip.get(host)].some((until) => isCoolingDown(until, 5 * MINUTE)) ||
    route.pausedUntil > now;
  if (isRelayCoolingDown && !isDirectCoolingDown) return tryRoutesInOrder(senders, 'direct', ms, ms);
  // Only a native host can send requests to data sources without the browser's CORS restrictions.
  if (outgoing.method === 'GET' && native.available && !isDirectCoolingDown) {
    const { first, delay } = route.plan(host, now);
    return sendHedgedRequest(senders, first, ms, delay);
  }
  return tryRoutesInOrder(senders, 'server', Math.min(ms, FIRST_RELAY_MS), ms);
}

const requestsInFlight = new Map<string, Promise<HttpResponse>>();

/** Identical requests that are in flight at the same time share one response. */
function get(url: string, timeoutMs = 12_000, options: NetGetOptions = {}): Promise<HttpResponse> {
  const key = `${url}${options.fresh ? '#fresh' : ''}${options.direct ? '#direct' : ''}`;
  const current = requestsInFlight.get(key);
  if (current) return current;
  const outgoing: OutgoingRequest = { method: 'GET', url, headers: null, body: '', fresh: options.fresh === true };
  const response = sendRequest(outgoing, timeoutMs, options.direct).finally(() => requestsInFlight.delete(key));
  requestsInFlight.set(key, response);
  return response;
}

function request(
  method = 'GET',
  url = '',
  headers: RequestHeaders = {},
  body = '',
  timeoutMs = 15_000,
): Promise<HttpResponse> {
  return sendRequest({ method, url, headers, body }, timeoutMs);
}

/**
 * Returns the server's own text of an error, or an empty text. Blockchain nodes put the text into an object, and refuse
 * several calls at once with a list of errors.
 */
function getErrorText(body: unknown, messageKey: string): string {
  const paths = [[messageKey], ['message'], ['error', 'message'], [0, 'error', 'message']];
  return paths.map((path) => stringOrEmpty(getValueAtPath(body, ...path))).find(Boolean) ?? '';
}

/**
 * Parses a JSON response and throws a `ResponseError` for an error status. A response that isn't JSON probably comes
 * from a proxy and not from the server, so its error has no status.
 */
function parseJsonResponse(
  response: HttpResponse,
  messageKey: string,
  extraKeys: readonly ('code' | 'retryAfter')[],
): unknown {
  let body: unknown;
  try {
    body = JSON.parse(response.text ?? '');
  } catch {
    throw new Error(`${T('Некорректный ответ сервера')} (${response.status})`);
  }
  if (response.status < 400) return body;
  const error: ResponseError = new Error(getErrorText(body, messageKey) || `HTTP ${response.status}`);
  error.status = response.status;
  error.body = body;
  for (const key of extraKeys) Object.assign(error, { [key]: getValueAtPath(body, key) });
  throw error;
}

/** Requests JSON. The message of an error is read from the field `error`, where the app server puts it. */
async function requestJson(
  method?: string,
  url?: string,
  headers?: RequestHeaders,
  body?: string,
  timeoutMs?: number,
): Promise<unknown> {
  return parseJsonResponse(await request(method, url, headers, body, timeoutMs), 'error', ['code', 'retryAfter']);
}

/** Requests JSON with GET. The message of an error is read from the field `msg`, where exchanges put it. */
async function json(url: string, timeoutMs?: number, options?: NetGetOptions): Promise<unknown> {
  return parseJsonResponse(await get(url, timeoutMs, options), 'msg', []);
}

let networkChangeTimer: ReturnType<typeof setTimeout> | undefined;

/**
 * Forgets which routes have failed and which rate limits apply. Must be called after each change of the network. Such
 * changes often come in quick succession, so the function waits for the last one.
 */
function changed(reason = ''): void {
  clearTimeout(networkChangeTimer);
  networkChangeTimer = setTimeout(
    () => {
      net.online = globalThis.navigator?.onLine !== false;
      resetRouteCooldownsAndStatistics();
      resetRateLimits();
      emit('net:changed', reason);
    },
    (globalThis as { QZ_NET_CHANGE_MS?: number }).QZ_NET_CHANGE_MS ?? 700,
  );
}

/**
 * Whether the page should send fewer requests, because the app server limits them. Always false in a native host, which
 * can request the data sources directly.
 */
const isCrowded = (): boolean => !native.available && isThrottledByServer();

export const net = { online: true, route, get, request, requestJson, json, changed, isCrowded };

globalThis.addEventListener?.('online', () => {
  net.online = true;
  resetRouteCooldowns();
  emit('net:online');
});
// The cooldowns after failed requests end when the app server is reachable again or the user returns to the window,
// because the network may work again.
on('server:conn', (connected) => {
  if (connected) resetRouteCooldowns();
});
on('win:resume', resetRouteCooldowns);
globalThis.addEventListener?.('offline', () => {
  net.online = false;
  emit('net:offline');
});

QZ.net = net;

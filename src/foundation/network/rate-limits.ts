/**
 * The rate limits of the app server: one for all market data requests of this device, and one for each data source
 * behind the relay.
 */
import { isOlderThan } from '../time/age';
import { SECOND } from '../time/durations';
import { QZ } from '../qz';
import { getValueAtPath } from '../type-guards';
import { parseJson } from '../storage/parse-json';
import { RateLimitQueue, MAX_QUEUE_WAIT_MS } from './rate-limit-queue';

interface HttpResponse {
  status: number;
  text: string | null;
}

const RATE_LIMITED_PATHS = new Set(['relay', 'avg', 'candles', 'markets', 'fx', 'liq', 'bigtrades']);
/**
 * Patterns for the URLs of requests. While a rate limit applies, requests that match an earlier pattern are sent first.
 */
const PRIORITY_PATTERNS = [
  // These requests come first, because one response has the prices of all coins, or of all shares.
  /\/avg\/quotes\?|%2Fscan$/,
  // These requests need current data and can't use a cached response.
  /&fresh=1$/,
  // This matches requests without `age=`, for whose data a user waits. With `age=`, the candle archive accepts an older
  // response.
  /^(?!.*[?&]age=)/,
];
/** The cooldown after a refusal if the server doesn't say how long to wait. */
const DEFAULT_COOLDOWN_MS = 2 * SECOND;
/**
 * The longest cooldown for which a request waits. During a longer one it fails at once, so that its caller can use
 * another route or try later.
 */
const MAX_ACCEPTED_COOLDOWN_MS = 10 * SECOND;

const serverQueue = new RateLimitQueue();
const queuesBySource = new Map<string, RateLimitQueue>();

/**
 * The response to a request that isn't sent because of a rate limit. It has the same status and `code` as the app
 * server's own refusal.
 */
const TOO_MANY_REQUESTS: HttpResponse = { status: 429, text: '{"code":"too_many"}' };

export function isRateLimitedServerUrl(url: string): boolean {
  const address = QZ.server?.tryBases().find((base) => url.startsWith(`${base}/`)) ?? null;
  const group = address === null ? undefined : /^\/v1\/(\w+)/.exec(url.slice(address.length))?.[1];
  return group !== undefined && RATE_LIMITED_PATHS.has(group);
}

function getPriority(url: string): number {
  const priority = PRIORITY_PATTERNS.findIndex((urls) => urls.test(url));
  return priority < 0 ? PRIORITY_PATTERNS.length : priority;
}

function getSourceQueue(source: string): RateLimitQueue {
  const queue = queuesBySource.get(source) ?? new RateLimitQueue();
  queuesBySource.set(source, queue);
  return queue;
}

export function resetRateLimits(): void {
  for (const queue of [serverQueue, ...queuesBySource.values()]) queue.resetLimit();
}

export const isThrottledByServer = (): boolean => serverQueue.isLimited;

/**
 * Sends a request within the rate limits of the app server and, if the relay is used, of the data source with the host
 * name `source`. By default, the request waits for the end of a short cooldown and is sent again after a refusal, until
 * `MAX_QUEUE_WAIT_MS` have passed. Then the result has status 429. During a long cooldown, or during any rate limit if
 * `waits` is false, status 429 is returned at once.
 */
export async function sendToServerWithinRateLimit(
  url: string,
  sendRequest: () => Promise<HttpResponse>,
  { source: dataSourceHost, waits = true }: { source?: string; waits?: boolean } = {},
): Promise<HttpResponse> {
  const queues = dataSourceHost === undefined ? [serverQueue] : [getSourceQueue(dataSourceHost), serverQueue];
  const startedAt = Date.now();
  for (;;) {
    if (queues.some((queue) => (waits ? queue.remainingCooldownMs > MAX_ACCEPTED_COOLDOWN_MS : queue.isLimited)))
      return TOO_MANY_REQUESTS;
    for (const queue of queues) if (!(await queue.waitForSlot(getPriority(url)))) return TOO_MANY_REQUESTS;
    const requestedAt = Date.now();
    const response = await sendRequest();
    const body = response.status === 429 ? parseJson(response.text) : null;
    // The code "busy" means that the data source's rate limit is reached. Any other response with status 429 comes from
    // the server itself, or from a proxy in front of it, which sends no code.
    const isBusy = getValueAtPath(body, 'code') === 'busy';
    const refusingQueue =
      response.status === 429 &&
      (isBusy ? dataSourceHost !== undefined && getSourceQueue(dataSourceHost) : serverQueue);
    if (!refusingQueue) {
      for (const queue of queues) queue.recordSuccess();
      return response;
    }
    refusingQueue.recordRateLimit(
      Number(getValueAtPath(body, 'retryAfter')) * SECOND || DEFAULT_COOLDOWN_MS,
      requestedAt,
    );
    if (!waits || isOlderThan(startedAt, MAX_QUEUE_WAIT_MS)) return response;
  }
}

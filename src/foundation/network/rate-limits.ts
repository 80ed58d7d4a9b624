/**
 * The rate limits of the app server: one for all market data requests of this device, and one for each data source
 * behind the relay.
 */
import { isOlderThan } from '../time/age';
import { SECOND } from '../time/durations';
import { QZ } from '../qz';
import { valueAtPath } from '../type-guards';
import { parseJson } from '../storage/parse-json';
import { RateLimitQueue, MAX_QUEUE_WAIT_MS } from './rate-limit-queue';

interface Answer {
  status: number;
  text: string | null;
}

const COUNTED = new Set(['relay', 'avg', 'candles', 'markets', 'fx', 'liq', 'bigtrades']);
/** URL patterns by priority, the most important first. */
const NEEDS = [
  // One response has the prices of all coins, or of all shares.
  /\/avg\/quotes\?|%2Fscan$/,
  // Data that has to be current.
  /&fresh=1$/,
  // Data that a user waits for; only requests of the candle archive accept an older response (`age=`).
  /^(?!.*[?&]age=)/,
];
/** The cooldown when the server doesn't give one. */
const USUAL_REST = 2 * SECOND;
/** With a longer cooldown the request fails at once, so that its caller can use another route or try later. */
const LITTLE = 10 * SECOND;

const ofAddress = new RateLimitQueue();
const ofSources = new Map<string, RateLimitQueue>();

/** The response that the server itself gives over its limit. */
const TURNED_AWAY: Answer = { status: 429, text: '{"code":"too_many"}' };

export function hasRateLimit(url: string): boolean {
  const address = QZ.server?.tryBases().find((base) => url.startsWith(`${base}/`)) ?? null;
  const group = address === null ? undefined : /^\/v1\/(\w+)/.exec(url.slice(address.length))?.[1];
  return group !== undefined && COUNTED.has(group);
}

function needOf(url: string): number {
  const priority = NEEDS.findIndex((urls) => urls.test(url));
  return priority < 0 ? NEEDS.length : priority;
}

function crowdAt(source: string): RateLimitQueue {
  const queue = ofSources.get(source) ?? new RateLimitQueue();
  ofSources.set(source, queue);
  return queue;
}

export function resetRateLimits(): void {
  for (const queue of [ofAddress, ...ofSources.values()]) queue.resetLimit();
}

export const isThrottledByServer = (): boolean => ofAddress.isLimited;

/**
 * Sends a request when the rate limits allow it. `source` is the host name of the data source behind the relay. With
 * `waits` the request waits during a short cooldown, because there is no other route; without, it fails.
 */
export async function sendThroughQueue(
  url: string,
  sendRequest: () => Promise<Answer>,
  { source, waits = true }: { source?: string; waits?: boolean } = {},
): Promise<Answer> {
  const queues = source === undefined ? [ofAddress] : [crowdAt(source), ofAddress];
  const startedAt = Date.now();
  for (;;) {
    if (queues.some((queue) => (waits ? queue.remainingCooldownMs > LITTLE : queue.isLimited))) return TURNED_AWAY;
    for (const queue of queues) if (!(await queue.waitForSlot(needOf(url)))) return TURNED_AWAY;
    const requestedAt = Date.now();
    const response = await sendRequest();
    const body = response.status === 429 ? parseJson(response.text) : null;
    // A proxy in front of the server has a rate limit of its own, and its responses have no code.
    const isBusy = valueAtPath(body, 'code') === 'busy';
    const refusingQueue = response.status === 429 && (isBusy ? source !== undefined && crowdAt(source) : ofAddress);
    if (!refusingQueue) {
      for (const queue of queues) queue.recordSuccess();
      return response;
    }
    refusingQueue.recordRateLimit(Number(valueAtPath(body, 'retryAfter')) * SECOND || USUAL_REST, requestedAt);
    if (!waits || isOlderThan(startedAt, MAX_QUEUE_WAIT_MS)) return response;
  }
}

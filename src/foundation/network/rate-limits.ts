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
  const need = NEEDS.findIndex((urls) => urls.test(url));
  return need < 0 ? NEEDS.length : need;
}

function crowdAt(source: string): RateLimitQueue {
  const crowd = ofSources.get(source) ?? new RateLimitQueue();
  ofSources.set(source, crowd);
  return crowd;
}

export function resetRateLimits(): void {
  for (const crowd of [ofAddress, ...ofSources.values()]) crowd.resetLimit();
}

export const isThrottledByServer = (): boolean => ofAddress.isLimited;

/**
 * Sends a request when the rate limits allow it. `source` is the host name of the data source behind the relay. With
 * `waits` the request waits during a short cooldown, because there is no other route; without, it fails.
 */
export async function sendThroughQueue(
  url: string,
  ask: () => Promise<Answer>,
  { source, waits = true }: { source?: string; waits?: boolean } = {},
): Promise<Answer> {
  const crowds = source === undefined ? [ofAddress] : [crowdAt(source), ofAddress];
  const began = Date.now();
  for (;;) {
    if (crowds.some((crowd) => (waits ? crowd.remainingCooldownMs > LITTLE : crowd.isLimited))) return TURNED_AWAY;
    for (const crowd of crowds) if (!(await crowd.waitForSlot(needOf(url)))) return TURNED_AWAY;
    const askedAt = Date.now();
    const answer = await ask();
    const said = answer.status === 429 ? parseJson(answer.text) : null;
    // A proxy in front of the server has a rate limit of its own, and its responses have no code.
    const isBusy = valueAtPath(said, 'code') === 'busy';
    const refusing = answer.status === 429 && (isBusy ? source !== undefined && crowdAt(source) : ofAddress);
    if (!refusing) {
      for (const crowd of crowds) crowd.recordSuccess();
      return answer;
    }
    refusing.recordRateLimit(Number(valueAtPath(said, 'retryAfter')) * SECOND || USUAL_REST, askedAt);
    if (!waits || isOlderThan(began, MAX_QUEUE_WAIT_MS)) return answer;
  }
}

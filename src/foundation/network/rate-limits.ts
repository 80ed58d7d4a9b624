/** What the app's server counts of a page: its relay, and what it tells of the market itself. */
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
/** The most needed first. */
const NEEDS = [
  // One answer has the prices of all coins, or of all shares.
  /\/avg\/quotes\?|%2Fscan$/,
  // What has to be of now.
  /&fresh=1$/,
  // Somebody waits: only the archive takes an older answer.
  /^(?!.*[?&]age=)/,
];
/** Where the server doesn't say it. */
const USUAL_REST = 2 * SECOND;
/** A source that wants to be left alone for longer is asked elsewhere, or later. */
const LITTLE = 10 * SECOND;

const ofAddress = new RateLimitQueue();
const ofSources = new Map<string, RateLimitQueue>();

/** As the server would say it. */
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

/** `source`: whom the relay is asked for. `waits`: there is no other way to it now. */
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
    // A proxy in front of the server has a limit of its own, and says no code.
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

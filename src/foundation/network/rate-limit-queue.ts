/**
 * A queue for requests to a server that limits how many it accepts. After a refusal all requests wait for the cooldown
 * that the server asked for. Then they are sent one by one, by priority. Each success shortens the interval between
 * them, and each refusal doubles it.
 */
import { isOlderThan, isCoolingDown } from '../time/age';
import { MINUTE, SECOND } from '../time/durations';
import { withJitter } from '../time/waiting';

interface Waiting {
  /** The lowest number goes first. */
  need: number;
  since: number;
  go: (isTurn: boolean) => void;
}

/** A request that has waited for this long fails. */
export const MAX_QUEUE_WAIT_MS = 40 * SECOND;
const LONGEST_REST = MINUTE;
/** After this time without a refusal the limit no longer counts. */
const OLD_NEWS = MINUTE;
const FIRST_GAP = SECOND / 4;
const LONGEST_GAP = 2 * SECOND;
/** An interval below this is as good as none, and ends the limit. */
const NO_GAP = 20;
const SOONER = 0.9;

export class RateLimitQueue {
  private gapMs = 0;
  private until = 0;
  /**
   * When the last refusal came. Refusals of requests that were sent before this moment don't lengthen the interval
   * again.
   */
  private refusedAt = 0;
  private waiting: Waiting[] = [];
  private timer: ReturnType<typeof setTimeout> | undefined;

  get isLimited(): boolean {
    return this.gapMs > 0 && !isOlderThan(this.refusedAt, OLD_NEWS);
  }

  /** The milliseconds until the next request may be sent. */
  get remainingCooldownMs(): number {
    return isCoolingDown(this.until, LONGEST_REST) ? this.until - Date.now() : 0;
  }

  /** Resolves to true when the request may be sent, and to false when it has waited too long. */
  waitForSlot(priority: number): Promise<boolean> {
    if (!this.isLimited) return Promise.resolve(true);
    return new Promise((resolve) => {
      const place = this.waiting.findIndex((other) => other.need > priority);
      this.waiting.splice(place < 0 ? this.waiting.length : place, 0, {
        need: priority,
        since: Date.now(),
        go: resolve,
      });
      this.wait();
    });
  }

  recordSuccess(): void {
    this.gapMs *= SOONER;
    if (this.gapMs < NO_GAP) this.gapMs = this.waiting.length > 0 ? NO_GAP : 0;
  }

  recordRateLimit(cooldownMs: number, requestedAt: number): void {
    if (requestedAt >= this.refusedAt) this.gapMs = Math.min(LONGEST_GAP, Math.max(FIRST_GAP, 2 * this.gapMs));
    this.refusedAt = Date.now();
    this.restUntil(Math.max(this.until, Date.now() + Math.min(LONGEST_REST, cooldownMs + withJitter(this.gapMs / 2))));
  }

  /** Lifts the limit after a change of the network, because the server limits each IP address separately. */
  resetLimit(): void {
    this.gapMs = this.waiting.length > 0 ? NO_GAP : 0;
    this.restUntil(0);
  }

  private restUntil(moment: number): void {
    this.until = moment;
    clearTimeout(this.timer);
    this.timer = undefined;
    this.wait();
  }

  private wait(): void {
    if (this.timer !== undefined || this.waiting.length === 0) return;
    this.timer = setTimeout(() => this.next(), this.remainingCooldownMs);
  }

  private next(): void {
    this.timer = undefined;
    const late = this.waiting.filter(({ since }) => isOlderThan(since, MAX_QUEUE_WAIT_MS));
    for (const { go } of late) go(false);
    this.waiting = this.waiting.filter((one) => !late.includes(one));
    this.waiting.shift()?.go(true);
    this.until = Date.now() + withJitter(this.gapMs);
    this.wait();
  }
}

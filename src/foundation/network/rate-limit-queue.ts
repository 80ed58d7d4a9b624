/**
 * The app's server answers one address only so often, and everybody behind it shares that; so with each source that it asks
 * for them. Once a question of this page was refused, the others wait for as long as that said. Then they go one by one,
 * the most needed first: a little sooner after each answer, and half as often after a refusal.
 */
import { isOlderThan, isCoolingDown } from '../time/age';
import { MINUTE, SECOND } from '../time/durations';
import { withJitter } from '../time/waiting';

interface Waiting {
  /** The lower, the more needed. */
  need: number;
  since: number;
  go: (isTurn: boolean) => void;
}

/** Whoever has waited for so long in vain is told. */
export const MAX_QUEUE_WAIT_MS = 40 * SECOND;
const LONGEST_REST = MINUTE;
/** Nobody may have asked since the last refusal: then it tells nothing any more. */
const OLD_NEWS = MINUTE;
const FIRST_GAP = SECOND / 4;
const LONGEST_GAP = 2 * SECOND;
/** Pages that wait no longer than this between two questions are no crowd any more. */
const NO_GAP = 20;
const SOONER = 0.9;

export class RateLimitQueue {
  private gapMs = 0;
  private until = 0;
  /** When the last refusal came: another one of what had been asked before is no news. */
  private refusedAt = 0;
  private waiting: Waiting[] = [];
  private timer: ReturnType<typeof setTimeout> | undefined;

  get isLimited(): boolean {
    return this.gapMs > 0 && !isOlderThan(this.refusedAt, OLD_NEWS);
  }

  /** How long everybody still waits, ms. */
  get remainingCooldownMs(): number {
    return isCoolingDown(this.until, LONGEST_REST) ? this.until - Date.now() : 0;
  }

  /** Ends when a question of such need may go; false when it has waited too long. */
  waitForSlot(need: number): Promise<boolean> {
    if (!this.isLimited) return Promise.resolve(true);
    return new Promise((go) => {
      const place = this.waiting.findIndex((other) => other.need > need);
      this.waiting.splice(place < 0 ? this.waiting.length : place, 0, { need, since: Date.now(), go });
      this.wait();
    });
  }

  recordSuccess(): void {
    this.gapMs *= SOONER;
    if (this.gapMs < NO_GAP) this.gapMs = this.waiting.length > 0 ? NO_GAP : 0;
  }

  recordRateLimit(forMs: number, askedAt: number): void {
    if (askedAt >= this.refusedAt) this.gapMs = Math.min(LONGEST_GAP, Math.max(FIRST_GAP, 2 * this.gapMs));
    this.refusedAt = Date.now();
    this.restUntil(Math.max(this.until, Date.now() + Math.min(LONGEST_REST, forMs + withJitter(this.gapMs / 2))));
  }

  /** On another network there is another crowd, or none. */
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

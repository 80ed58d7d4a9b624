/**
 * A queue for requests to a server that limits how many it accepts. After a refusal all requests wait for the cooldown
 * that the server asked for. Then they are sent one by one, by priority. The interval between them becomes shorter with
 * each success, and longer when the server refuses again.
 */
import { isOlderThan, isCoolingDown } from '../time/age';
import { MINUTE, SECOND } from '../time/durations';
import { getRandomDelay } from '../time/waiting';

interface QueuedRequest {
  /** Requests with a lower number are sent first. */
  priority: number;
  queuedAt: number;
  resolve: (isTurn: boolean) => void;
}

/** A request that has waited for this long fails. */
export const MAX_QUEUE_WAIT_MS = 40 * SECOND;
const MAX_COOLDOWN_MS = MINUTE;
/** If the server has refused no request for this time, the rate limit is considered over. */
const LIMIT_EXPIRY_MS = MINUTE;
const INITIAL_INTERVAL_MS = SECOND / 4;
const MAX_INTERVAL_MS = 2 * SECOND;
/**
 * The shortest interval between queued requests. When the interval has shrunk to this and no request is waiting, the
 * limit ends.
 */
const NEGLIGIBLE_INTERVAL_MS = 20;
const INTERVAL_DECAY = 0.9;

export class RateLimitQueue {
  private intervalMs = 0;
  private cooldownUntil = 0;
  /**
   * When the last refusal came. Refusals of requests that were sent before this moment don't lengthen the interval
   * again.
   */
  private lastRefusalAt = 0;
  private queue: QueuedRequest[] = [];
  private timer: ReturnType<typeof setTimeout> | undefined;

  get isLimited(): boolean {
    return this.intervalMs > 0 && !isOlderThan(this.lastRefusalAt, LIMIT_EXPIRY_MS);
  }

  /** The milliseconds until the next request may be sent. */
  get remainingCooldownMs(): number {
    return isCoolingDown(this.cooldownUntil, MAX_COOLDOWN_MS) ? this.cooldownUntil - Date.now() : 0;
  }

  /** Resolves to true when the request may be sent, and to false when it has waited too long. */
  waitForSlot(priority: number): Promise<boolean> {
    if (!this.isLimited) return Promise.resolve(true);
    return new Promise((resolve) => {
      const place = this.queue.findIndex((other) => other.priority > priority);
      this.queue.splice(place < 0 ? this.queue.length : place, 0, {
        priority,
        queuedAt: Date.now(),
        resolve,
      });
      this.scheduleNext();
    });
  }

  recordSuccess(): void {
    this.intervalMs *= INTERVAL_DECAY;
    if (this.intervalMs < NEGLIGIBLE_INTERVAL_MS) this.intervalMs = this.queue.length > 0 ? NEGLIGIBLE_INTERVAL_MS : 0;
  }

  recordRateLimit(cooldownMs: number, requestedAt: number): void {
    if (requestedAt >= this.lastRefusalAt)
      this.intervalMs = Math.min(MAX_INTERVAL_MS, Math.max(INITIAL_INTERVAL_MS, 2 * this.intervalMs));
    this.lastRefusalAt = Date.now();
    this.startCooldown(
      Math.max(
        this.cooldownUntil,
        Date.now() + Math.min(MAX_COOLDOWN_MS, cooldownMs + getRandomDelay(this.intervalMs / 2)),
      ),
    );
  }

  /** Lifts the limit after a change of the network, because the server limits each IP address separately. */
  resetLimit(): void {
    this.intervalMs = this.queue.length > 0 ? NEGLIGIBLE_INTERVAL_MS : 0;
    this.startCooldown(0);
  }

  private startCooldown(moment: number): void {
    this.cooldownUntil = moment;
    clearTimeout(this.timer);
    this.timer = undefined;
    this.scheduleNext();
  }

  private scheduleNext(): void {
    if (this.timer !== undefined || this.queue.length === 0) return;
    this.timer = setTimeout(() => this.releaseNext(), this.remainingCooldownMs);
  }

  private releaseNext(): void {
    this.timer = undefined;
    const late = this.queue.filter(({ queuedAt: since }) => isOlderThan(since, MAX_QUEUE_WAIT_MS));
    for (const { resolve: go } of late) go(false);
    this.queue = this.queue.filter((one) => !late.includes(one));
    this.queue.shift()?.resolve(true);
    this.cooldownUntil = Date.now() + getRandomDelay(this.intervalMs);
    this.scheduleNext();
  }
}

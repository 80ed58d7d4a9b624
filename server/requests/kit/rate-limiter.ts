import { SECOND } from '../../../src/foundation/time/durations';
import type { ServerErrorCode } from '../../../src/foundation/network/error-codes';
import { HttpError } from './http-error';

/**
 * Limits how often something may happen for a key within a time window. The counts are lost at a restart;
 * `stored-rate-limiters.ts` has limiters that keep theirs.
 */
export class RateLimiter {
  /** The times that were counted for each key. The most recently counted key is the last one. */
  protected readonly moments = new Map<string, number[]>();

  constructor(
    protected readonly most: number,
    protected readonly spanMs: number,
    private readonly refusal: { status: number; code: ServerErrorCode } = { status: 429, code: 'too_soon' },
  ) {}

  count(key: string): number {
    return this.recent(key).length;
  }

  /** Whether the key has reached its limit. */
  isLimitReached(key: string, maxCount = this.most): boolean {
    return this.count(key) >= maxCount;
  }

  /** Throws an error with the waiting time when the key has reached its limit. Doesn't count anything. */
  check(key: string, maxCount = this.most): void {
    if (!this.isLimitReached(key, maxCount)) return;
    const times = this.recent(key);
    const next = (times[times.length - maxCount] ?? 0) + this.spanMs;
    const retryAfter = Math.max(1, Math.ceil((next - Date.now()) / SECOND));
    throw new HttpError(this.refusal.status, this.refusal.code, 'Not so often', { retryAfter });
  }

  /** Counts `weight` events for the key. */
  add(key: string, weight = 1): void {
    if (this.most === Infinity) return;
    const times = this.recent(key).concat(Array<number>(weight).fill(Date.now()));
    const storedKey = this.nameOf(key);
    this.moments.delete(storedKey);
    this.moments.set(storedKey, times);
    for (const [oldestKey, times] of this.moments) {
      if (this.within(times).length > 0) return;
      this.moments.delete(oldestKey);
    }
  }

  /** Throws when the key has reached its limit, otherwise counts an event. */
  take(key: string, weight?: number): void {
    this.check(key);
    this.add(key, weight);
  }

  clearKey(key: string): void {
    this.moments.delete(this.nameOf(key));
  }

  /** Returns the key under which counts are stored. */
  protected nameOf(key: string): string {
    return key;
  }

  private recent(key: string): number[] {
    return this.within(this.moments.get(this.nameOf(key)) ?? []);
  }

  private within(times: readonly number[]): number[] {
    const now = Date.now();
    return times.filter((at) => at <= now && now - at < this.spanMs);
  }
}

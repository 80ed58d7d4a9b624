import { SECOND } from '../../../src/foundation/time/durations';
import type { ServerErrorCode } from '../../../src/foundation/network/error-codes';
import { HttpError } from './http-error';

/**
 * Limits how often something may happen for a key within a time window. The counts are lost at a restart;
 * `stored-rate-limiters.ts` has limiters that keep theirs.
 */
export class RateLimiter {
  /** The times of the counted events, by key. The key with the latest event is the last one. */
  protected readonly timesByKey = new Map<string, number[]>();

  constructor(
    protected readonly maxCount: number,
    protected readonly windowMs: number,
    private readonly error: { status: number; code: ServerErrorCode } = { status: 429, code: 'too_soon' },
  ) {}

  count(key: string): number {
    return this.getRecentTimes(key).length;
  }

  isLimitReached(key: string, maxCount = this.maxCount): boolean {
    return this.count(key) >= maxCount;
  }

  /** Throws an error with the waiting time when the key has reached its limit. Doesn't count anything. */
  check(key: string, maxCount = this.maxCount): void {
    if (!this.isLimitReached(key, maxCount)) return;
    const times = this.getRecentTimes(key);
    const next = (times[times.length - maxCount] ?? 0) + this.windowMs;
    const retryAfter = Math.max(1, Math.ceil((next - Date.now()) / SECOND));
    throw new HttpError(this.error.status, this.error.code, 'Not so often', { retryAfter });
  }

  /** Counts `weight` events for the key, even if this exceeds the limit. */
  add(key: string, weight = 1): void {
    if (this.maxCount === Infinity) return;
    const times = this.getRecentTimes(key).concat(Array<number>(weight).fill(Date.now()));
    const storedKey = this.getStoredKey(key);
    this.timesByKey.delete(storedKey);
    this.timesByKey.set(storedKey, times);
    for (const [oldestKey, times] of this.timesByKey) {
      if (this.filterRecent(times).length > 0) return;
      this.timesByKey.delete(oldestKey);
    }
  }

  /** Throws when the key has reached its limit, otherwise counts an event. */
  take(key: string, weight?: number): void {
    this.check(key);
    this.add(key, weight);
  }

  clearKey(key: string): void {
    this.timesByKey.delete(this.getStoredKey(key));
  }

  /**
   * Returns the key under which counts are stored. Rate limiters that store their counts in the database use a hash of
   * the key instead.
   */
  protected getStoredKey(key: string): string {
    return key;
  }

  private getRecentTimes(key: string): number[] {
    return this.filterRecent(this.timesByKey.get(this.getStoredKey(key)) ?? []);
  }

  private filterRecent(times: readonly number[]): number[] {
    const now = Date.now();
    return times.filter((at) => at <= now && now - at < this.windowMs);
  }
}

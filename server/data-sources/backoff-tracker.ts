import { isOlderThan, isCoolingDown } from '../../src/foundation/time/age';
import { DAY, MINUTE } from '../../src/foundation/time/durations';
import { getBackoffDelay } from '../../src/foundation/time/waiting';

/**
 * How long no requests are sent to a data source that didn't respond. The time is short, because the connection may
 * work again soon.
 */
export const UNREACHABLE_PAUSE_MS = MINUTE;
const MAX_BACKOFF_MS = 30 * MINUTE;
/** The longest back-off. If a data source asks the server to wait longer, the server waits only this long. */
const MAX_RETRY_AFTER_MS = DAY;

/**
 * Remembers to which data sources the server must not send requests for a while. If a data source doesn't say how long
 * to wait, each refusal in a row doubles the time, up to 30 minutes.
 */
export class BackoffTracker {
  private readonly entries = new Map<string, { until: number; failures: number }>();

  isActive(name: string): boolean {
    return isCoolingDown(this.entries.get(name)?.until, MAX_RETRY_AFTER_MS);
  }

  /** Returns how much longer the back-off lasts; 0 if there is none. */
  getRemainingMs(name: string): number {
    return Math.max(0, (this.entries.get(name)?.until ?? 0) - Date.now());
  }

  /**
   * Starts a back-off. `durationMs` is its length, if known. Otherwise the length begins with `firstMs` and doubles
   * each time, up to 30 minutes. During a back-off further failures are ignored, so simultaneous requests count once.
   */
  start(name: string, durationMs?: number, firstMs = MINUTE): void {
    if (this.isActive(name)) return;
    // Old entries are deleted, because clients can request any number of made-up paths.
    for (const [other, { until }] of this.entries)
      if (isOlderThan(until, DAY) && !this.isActive(other)) this.entries.delete(other);
    const failures = (this.entries.get(name)?.failures ?? 0) + 1;
    const pause = durationMs
      ? Math.min(durationMs, MAX_RETRY_AFTER_MS)
      : getBackoffDelay(firstMs, failures - 1, MAX_BACKOFF_MS);
    this.entries.set(name, { until: Date.now() + pause, failures });
  }

  clear(name: string): void {
    this.entries.delete(name);
  }
}

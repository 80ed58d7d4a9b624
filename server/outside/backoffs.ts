import { isOlderThan, isCoolingDown } from '../../src/foundation/time/age';
import { DAY, MINUTE } from '../../src/foundation/time/durations';
import { getBackoffDelay } from '../../src/foundation/time/waiting';

/**
 * How long a data source that didn't respond is left alone. It is short, because the connection may work again soon.
 */
export const UNREACHABLE_PAUSE_MS = MINUTE;
const LONGEST = 30 * MINUTE;
/** Longer than any data source may ask the server to wait. */
const LONGEST_SAID = DAY;

/**
 * Remembers which data sources the server must not ask for a while. Each refusal in a row doubles the time, so it is
 * never much longer than the problem itself has lasted.
 */
export class Backoffs {
  private readonly held = new Map<string, { until: number; failures: number }>();

  has(name: string): boolean {
    return isCoolingDown(this.held.get(name)?.until, LONGEST_SAID);
  }

  /** Returns how much longer the back-off lasts, in milliseconds. */
  left(name: string): number {
    return Math.max(0, (this.held.get(name)?.until ?? 0) - Date.now());
  }

  /**
   * Starts a back-off. `durationMs` is its length, if known. Otherwise it begins with `firstMs` and doubles each time.
   * During a back-off further failures are ignored, so simultaneous requests count once.
   */
  begin(name: string, durationMs?: number, firstMs = MINUTE): void {
    if (this.has(name)) return;
    // Old entries are deleted, because clients can request any number of made-up paths.
    for (const [other, { until }] of this.held)
      if (isOlderThan(until, DAY) && !this.has(other)) this.held.delete(other);
    const failures = (this.held.get(name)?.failures ?? 0) + 1;
    const pause = durationMs ? Math.min(durationMs, LONGEST_SAID) : getBackoffDelay(firstMs, failures - 1, LONGEST);
    this.held.set(name, { until: Date.now() + pause, failures });
  }

  end(name: string): void {
    this.held.delete(name);
  }
}

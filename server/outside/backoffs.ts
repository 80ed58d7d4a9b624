import { isOlderThan, isCoolingDown } from '../../src/foundation/time/age';
import { DAY, MINUTE } from '../../src/foundation/time/durations';
import { getBackoffDelay } from '../../src/foundation/time/waiting';

/** For a source that gave no answer: the connection may be back soon. */
export const UNREACHABLE_PAUSE_MS = MINUTE;
const LONGEST = 30 * MINUTE;
/** Longer than any source may ask for. */
const LONGEST_SAID = DAY;

/** Who is left alone for now. Each refusal in a row doubles the pause, so none outlasts its cause by more than that has lasted. */
export class Backoffs {
  private readonly held = new Map<string, { until: number; failures: number }>();

  has(name: string): boolean {
    return isCoolingDown(this.held.get(name)?.until, LONGEST_SAID);
  }

  /** How long it still lasts, ms. */
  left(name: string): number {
    return Math.max(0, (this.held.get(name)?.until ?? 0) - Date.now());
  }

  /** `forMs`: when it is known for how long; else `firstMs`, and longer each time. Requests that were under way together count once. */
  begin(name: string, forMs?: number, firstMs = MINUTE): void {
    if (this.has(name)) return;
    // Strangers make up names.
    for (const [other, { until }] of this.held)
      if (isOlderThan(until, DAY) && !this.has(other)) this.held.delete(other);
    const failures = (this.held.get(name)?.failures ?? 0) + 1;
    const pause = forMs ? Math.min(forMs, LONGEST_SAID) : getBackoffDelay(firstMs, failures - 1, LONGEST);
    this.held.set(name, { until: Date.now() + pause, failures });
  }

  end(name: string): void {
    this.held.delete(name);
  }
}

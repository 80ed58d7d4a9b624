/** Compares moments with the current time. These functions also work after the device's clock was set back. */

/**
 * Whether a moment is at least `ageMs` milliseconds ago. A missing moment counts as older, and so does a future one,
 * because it was recorded before the clock was set back.
 */
export function isOlderThan(at: number | null | undefined, ms: number): boolean {
  const passed = Date.now() - (at ?? -Infinity);
  return passed >= ms || passed < 0;
}

/**
 * Whether a cooldown is still running. If more than `maxMs` is left, the clock was set back and the cooldown no longer
 * counts.
 */
export function isCoolingDown(until: number | null | undefined, longestMs: number): boolean {
  const left = (until ?? 0) - Date.now();
  return left > 0 && left <= longestMs;
}

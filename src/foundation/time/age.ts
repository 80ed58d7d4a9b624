/** How old something is, by a clock that may have been put back meanwhile. Every age is judged here. */

/** Whether a moment lies at least so many milliseconds back. One that is still to come does too, and so does none. */
export function isOlderThan(at: number | null | undefined, ms: number): boolean {
  const passed = Date.now() - (at ?? -Infinity);
  return passed >= ms || passed < 0;
}

/** Whether a rest goes on. One that would last longer than any can was begun before the clock was put back. */
export function isCoolingDown(until: number | null | undefined, longestMs: number): boolean {
  const left = (until ?? 0) - Date.now();
  return left > 0 && left <= longestMs;
}

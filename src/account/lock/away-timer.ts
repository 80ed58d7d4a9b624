/**
 * When the app became inactive, by two clocks: the device's clock, which the user can change, and the browser's running
 * time, which may stop while the device sleeps.
 */
let left: { clock: number; run: number } | null = null;

/** Starts the timer. Further calls before it is stopped have no effect. */
export function startAwayTimer(): void {
  left ??= { clock: Date.now(), run: performance.now() };
}

/**
 * Returns for how many milliseconds the app was inactive, or null if it wasn't. If the device's clock was set back, the
 * time counts as infinite.
 */
export function stopAwayTimer(): number | null {
  if (!left) return null;
  const [byClock, byRun] = [Date.now() - left.clock, performance.now() - left.run];
  left = null;
  return byClock < 0 ? Infinity : Math.max(byClock, byRun);
}

/**
 * When the app became inactive, by two clocks: the device's clock, which the user can change, and the browser's running
 * time, which may stop while the device sleeps. Null while the app is active.
 */
let awaySince: { clock: number; run: number } | null = null;

/** Starts measuring how long the app is inactive. Further calls have no effect until the stopwatch is stopped. */
export function startInactivityStopwatch(): void {
  awaySince ??= { clock: Date.now(), run: performance.now() };
}

/**
 * Returns for how many milliseconds the app was inactive, or null if it wasn't. Returns Infinity if the device's clock
 * shows an earlier time than when the app became inactive.
 */
export function stopInactivityStopwatch(): number | null {
  if (!awaySince) return null;
  const [byClock, byRun] = [Date.now() - awaySince.clock, performance.now() - awaySince.run];
  awaySince = null;
  return byClock < 0 ? Infinity : Math.max(byClock, byRun);
}

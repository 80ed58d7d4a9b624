/** Since when the app is away from the screen, by the device's clock and by one that nobody can set but that may sleep. */
let left: { clock: number; run: number } | null = null;

/** Of several signals for one departure the first counts. */
export function startAwayTimer(): void {
  left ??= { clock: Date.now(), run: performance.now() };
}

/** Answers for how long the app was away; null when it wasn't. Putting the clock back is no way to a shorter time. */
export function stopAwayTimer(): number | null {
  if (!left) return null;
  const [byClock, byRun] = [Date.now() - left.clock, performance.now() - left.run];
  left = null;
  return byClock < 0 ? Infinity : Math.max(byClock, byRun);
}

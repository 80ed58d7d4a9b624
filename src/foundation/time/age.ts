/** Compares moments with the current time. These functions also work after the device's clock was set back. */

/**
 * Whether a moment is at least `ageMs` milliseconds ago. A missing moment counts as older, and so does a future one,
 * because it was recorded before the clock was set back.
 */
export function isOlderThan(timestamp: number | null | undefined, ageMs: number): boolean {
  const passed = Date.now() - (timestamp ?? -Infinity);
  return passed >= ageMs || passed < 0;
}

/**
 * Whether a cooldown is still running. If more than `maxCooldownMs` is left, the clock was set back and the cooldown no
 * longer counts.
 */
export function isCoolingDown(cooldownEnd: number | null | undefined, maxCooldownMs: number): boolean {
  const left = (cooldownEnd ?? 0) - Date.now();
  return left > 0 && left <= maxCooldownMs;
}

import type { Ms } from '../diary/types';

/** Whether a moment lies at least so many milliseconds back. One that is still to come does too: the clock was put back since. */
export function longAgo(at: Ms | null | undefined, ms: number): boolean {
  const passed = Date.now() - (at ?? -Infinity);
  return passed >= ms || passed < 0;
}

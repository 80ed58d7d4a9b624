/**
 * Decides when the still parts of a scene are painted again: when the key of their data changes, but usually at most
 * once in 1.5 seconds.
 */

export interface BakeScheduler {
  /**
   * Calls `bake`, which paints the still parts, if `key` has changed and the last painting is long enough ago. The key
   * must contain everything that `bake` reads. Returns whether `bake` was called.
   */
  check(now: number, key: string, bake: () => void): boolean;
  /** Lets the next change be painted without delay, for example because the user caused it or a picture has loaded. */
  hurry(): void;
  /** Returns the time at which a delayed change can be painted, or null if no change is waiting. */
  dueAt(): number | null;
  key(): string;
}

const PAUSE_MS = 1500;

export function createBakeScheduler(): BakeScheduler {
  let baked = '';
  let freeAt = -Infinity;
  let waits = false;
  return {
    check(now, key, bake) {
      waits = key !== baked && now < freeAt;
      if (key === baked || waits) return false;
      baked = key;
      freeAt = now + PAUSE_MS;
      bake();
      return true;
    },
    hurry() {
      freeAt = -Infinity;
    },
    dueAt: () => (waits ? freeAt : null),
    key: () => baked,
  };
}

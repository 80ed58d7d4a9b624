/**
 * Decides when the still parts of a scene are painted again: when their key changes, but at most every second and a
 * half.
 */

export interface BakeScheduler {
  /**
   * Called in every frame, with a key that contains everything that `bake` reads. Returns whether `bake` was called.
   */
  check(now: number, key: string, bake: () => void): boolean;
  /** Lets the next change be painted at once, because the user caused it or a picture has loaded. */
  hurry(): void;
  /** The moment at which a delayed change is due; null if there is none. */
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

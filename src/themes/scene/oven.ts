/** What stands still in a scene is baked once, and again only when its key changes: at most every second and a half. */

export interface Oven {
  /** In every frame, with a key that holds all that `bake` reads. Answers whether it baked. */
  check(now: number, key: string, bake: () => void): boolean;
  /** The next change doesn't wait: the person has asked for it, or a picture has come. */
  hurry(): void;
  /** When a change that had to wait is due; a sleeping loop must wake then. */
  dueAt(): number | null;
  key(): string;
}

const PAUSE_MS = 1500;

export function createOven(): Oven {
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

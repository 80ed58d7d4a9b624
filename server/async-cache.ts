import { isOlderThan } from '../src/foundation/time/age';
import { waitForTurn } from './requests/waiting/request-queue';
import type { ConcurrencyLimiter } from './requests/waiting/concurrency-limiter';
import { SharedWork, AbandonedError, runInWorkContext, currentWork } from './requests/waiting/work';

/** Without a moment while it is on its way. */
interface Held<T> {
  at?: number;
  value: Promise<T>;
  /** While it is on its way. */
  work?: SharedWork | undefined;
  weight: number;
}

interface Worth<T, Key> {
  /** What is worth giving again. */
  good?: (value: T) => boolean;
  /** As many as it counts for. */
  weight?: (value: T, key: Key) => number;
}

function isFresh({ at }: Held<unknown>, maxAge: number): boolean {
  return at === undefined || !isOlderThan(at, maxAge);
}

/**
 * Answers that may be given again for a moment. Whoever asks while one is on its way waits for the same, and has it go on
 * when the first one hangs up.
 */
export class AsyncCache<T, Key = string> {
  private readonly held = new Map<Key, Held<T>>();
  private weight = 0;

  constructor(
    private readonly keepMs: number,
    private readonly most: number,
    private readonly worth: Worth<T, Key> = {},
  ) {}

  get(key: Key, make: () => Promise<T>, maxAge = this.keepMs): Promise<T> {
    const found = this.held.get(key);
    if (found && isFresh(found, maxAge)) {
      if (!found.work) return found.value;
      found.work.join();
      return found.value.then(waitForTurn, (error: unknown) => {
        // It was given up just before.
        if (error instanceof AbandonedError && currentWork().hasWaiters) return this.get(key, make, maxAge);
        throw error;
      });
    }
    const work = new SharedWork();
    const entry: Held<T> = { value: runInWorkContext(work, make), work, weight: 1 };
    this.forget(key);
    this.held.set(key, entry);
    this.weight += entry.weight;
    entry.value.then(
      (value) => {
        entry.work = undefined;
        if (this.held.get(key) !== entry) return;
        entry.at = Date.now();
        const { good = () => true, weight = () => 1 } = this.worth;
        this.weight -= entry.weight;
        entry.weight = weight(value, key);
        this.weight += entry.weight;
        if (good(value)) this.trim();
        else this.forget(key);
      },
      () => this.held.get(key) === entry && this.forget(key),
    );
    this.trim();
    return entry.value;
  }

  /**
   * What costs much is made in its asker's turn, unless it is known already. Only there it joins another's, whose line
   * may be long. Its key may be another one by then.
   */
  async getWithLimiter(
    turns: ConcurrencyLimiter,
    key: () => Key,
    make: () => Promise<T>,
    maxAge = this.keepMs,
  ): Promise<T> {
    const found = this.held.get(key());
    if (found?.at !== undefined && isFresh(found, maxAge)) return found.value;
    return turns.take(() => this.get(key(), make, maxAge)).then(waitForTurn);
  }

  private forget(key: Key): void {
    this.weight -= this.held.get(key)?.weight ?? 0;
    this.held.delete(key);
  }

  private trim(): void {
    for (const [key, held] of this.held) {
      if (this.weight <= this.most && isFresh(held, this.keepMs)) return;
      this.forget(key);
    }
  }
}

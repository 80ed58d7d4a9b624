import { isOlderThan } from '../src/foundation/time/age';
import { waitForTurn } from './requests/waiting/request-queue';
import type { ConcurrencyLimiter } from './requests/waiting/concurrency-limiter';
import { SharedWork, AbandonedError, runInWorkContext, currentWork } from './requests/waiting/work';

/** A cached value. `loadedAt` is missing while the value is still loading. */
interface Held<T> {
  at?: number;
  value: Promise<T>;
  /** Set while the value is loading. */
  work?: SharedWork | undefined;
  weight: number;
}

interface Worth<T, Key> {
  /** Whether a value may be cached. By default all are. */
  good?: (value: T) => boolean;
  /** How much of the cache's capacity a value takes. By default 1. */
  weight?: (value: T, key: Key) => number;
}

function isFresh({ at }: Held<unknown>, maxAge: number): boolean {
  return at === undefined || !isOlderThan(at, maxAge);
}

/**
 * A cache of values that are loaded asynchronously. Requests for a value that is already loading share the same load,
 * which continues until the last of them is cancelled.
 */
export class AsyncCache<T, Key = string> {
  private readonly held = new Map<Key, Held<T>>();
  private weight = 0;

  constructor(
    private readonly keepMs: number,
    private readonly most: number,
    private readonly worth: Worth<T, Key> = {},
  ) {}

  get(key: Key, load: () => Promise<T>, maxAge = this.keepMs): Promise<T> {
    const found = this.held.get(key);
    if (found && isFresh(found, maxAge)) {
      if (!found.work) return found.value;
      found.work.join();
      return found.value.then(waitForTurn, (error: unknown) => {
        // The load was cancelled just before this request joined it.
        if (error instanceof AbandonedError && currentWork().hasWaiters) return this.get(key, load, maxAge);
        throw error;
      });
    }
    const work = new SharedWork();
    const entry: Held<T> = { value: runInWorkContext(work, load), work, weight: 1 };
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
   * Returns a cached value at once. Otherwise the load waits for the limiter and counts for the client that requests
   * it. `key` is a function, because the key may have changed after the wait.
   */
  async getWithLimiter(
    limiter: ConcurrencyLimiter,
    key: () => Key,
    load: () => Promise<T>,
    maxAge = this.keepMs,
  ): Promise<T> {
    const found = this.held.get(key());
    if (found?.at !== undefined && isFresh(found, maxAge)) return found.value;
    return limiter.take(() => this.get(key(), load, maxAge)).then(waitForTurn);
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

import { isOlderThan } from '../src/foundation/time/age';
import { waitForTurnInRequestQueue } from './requests/load-control/request-queue';
import type { ConcurrencyLimiter } from './requests/load-control/concurrency-limiter';
import {
  SharedTask,
  ClientsDisconnectedError,
  runAsPartOfTask,
  getCurrentTask,
} from './requests/load-control/server-task';

/** A cached value. `loadedAt` is missing while the value is still loading. */
interface CacheEntry<T> {
  loadedAt?: number;
  value: Promise<T>;
  /** The task that loads the value; undefined once the value is loaded. */
  pendingTask?: SharedTask | undefined;
  weight: number;
}

interface CacheOptions<T, Key> {
  /** Whether a value may be cached. By default all are. */
  isCacheable?: (value: T) => boolean;
  /** How much of the cache's capacity a value takes. By default 1. */
  weight?: (value: T, key: Key) => number;
}

function isFresh({ loadedAt: at }: CacheEntry<unknown>, maxAge: number): boolean {
  return at === undefined || !isOlderThan(at, maxAge);
}

/**
 * A cache of values that are loaded asynchronously. Requests for a value that is already loading share the same load.
 * The load is cancelled only if all of these requests are.
 */
export class AsyncCache<T, Key = string> {
  private readonly entries = new Map<Key, CacheEntry<T>>();
  private totalWeight = 0;

  constructor(
    private readonly maxAgeMs: number,
    private readonly maxWeight: number,
    private readonly options: CacheOptions<T, Key> = {},
  ) {}

  get(key: Key, load: () => Promise<T>, maxAge = this.maxAgeMs): Promise<T> {
    const found = this.entries.get(key);
    if (found && isFresh(found, maxAge)) {
      if (!found.pendingTask) return found.value;
      found.pendingTask.join();
      return found.value.then(waitForTurnInRequestQueue, (error: unknown) => {
        // If the shared load was cancelled just before this request joined it, the value is loaded again.
        if (error instanceof ClientsDisconnectedError && getCurrentTask().hasWaiters)
          return this.get(key, load, maxAge);
        throw error;
      });
    }
    const task = new SharedTask();
    const entry: CacheEntry<T> = { value: runAsPartOfTask(task, load), pendingTask: task, weight: 1 };
    this.remove(key);
    this.entries.set(key, entry);
    this.totalWeight += entry.weight;
    entry.value.then(
      (value) => {
        entry.pendingTask = undefined;
        if (this.entries.get(key) !== entry) return;
        entry.loadedAt = Date.now();
        const { isCacheable = () => true, weight = () => 1 } = this.options;
        this.totalWeight -= entry.weight;
        entry.weight = weight(value, key);
        this.totalWeight += entry.weight;
        if (isCacheable(value)) this.trim();
        else this.remove(key);
      },
      () => this.entries.get(key) === entry && this.remove(key),
    );
    this.trim();
    return entry.value;
  }

  /**
   * Returns the cached value if it is recent enough. Otherwise, loads the value as soon as the limiter allows it. The
   * load counts towards the limits of the client that requests it. `key` is a function, because the key may change
   * during the wait.
   */
  async getWithLimiter(
    limiter: ConcurrencyLimiter,
    key: () => Key,
    load: () => Promise<T>,
    maxAge = this.maxAgeMs,
  ): Promise<T> {
    const found = this.entries.get(key());
    if (found?.loadedAt !== undefined && isFresh(found, maxAge)) return found.value;
    return limiter.run(() => this.get(key(), load, maxAge)).then(waitForTurnInRequestQueue);
  }

  private remove(key: Key): void {
    this.totalWeight -= this.entries.get(key)?.weight ?? 0;
    this.entries.delete(key);
  }

  private trim(): void {
    for (const [key, held] of this.entries) {
      if (this.totalWeight <= this.maxWeight && isFresh(held, this.maxAgeMs)) return;
      this.remove(key);
    }
  }
}

/** Rate limiters whose counts survive a restart, for wrong passwords and codes and for sent e-mails. */
import { DAY } from '../../../src/foundation/time/durations';
import type { Database } from '../../database';
import { type StatementCache, runWithoutWaitingForDisk } from '../../database/statement-cache';
import type { ServerSecretKey } from '../../secrets';
import { RateLimiter } from './rate-limiter';

type LimiterOptions = ConstructorParameters<typeof RateLimiter>;

/**
 * Creates rate limiters and stores their counts in one database table. Keys are hashed with the server's key, so the
 * table doesn't reveal whom it counts.
 */
export class StoredRateLimiters {
  private pendingWrites: (() => void)[] = [];

  constructor(
    private readonly db: Database,
    readonly sql: StatementCache,
    readonly key: ServerSecretKey,
  ) {}

  /** `name` tells what the limiter counts, and must be unique. */
  createLimiter(name: string, ...options: LimiterOptions): RateLimiter {
    return new StoredRateLimiter(this, name, ...options);
  }

  /**
   * Queues a write to the stored counts of the rate limiters. The write runs after the current transaction, because a
   * wrong code may roll this transaction back but must still be counted. The write is finished before the client gets
   * the response.
   */
  queueWrite(write: () => void): void {
    if (this.pendingWrites.push(write) === 1) queueMicrotask(() => this.flush());
  }

  flush(): void {
    const writes = this.pendingWrites;
    this.pendingWrites = [];
    if (writes.length === 0 || !this.db.open) return;
    try {
      runWithoutWaitingForDisk(this.db, () => this.db.transaction(() => writes.forEach((write) => write()))());
    } catch (error) {
      console.error(`A restart would forget some wrong guesses: ${(error as Error).message}`);
    }
  }

  /**
   * Deletes counts that have expired. Also deletes counts that would expire more than a day from now, because no
   * limiter counts for longer: the clock was set back after they were made.
   */
  deleteExpired(): void {
    this.flush();
    const now = Date.now();
    this.sql('DELETE FROM tallied WHERE until NOT BETWEEN ? AND ?').run(now, now + DAY);
  }
}

class StoredRateLimiter extends RateLimiter {
  constructor(
    private readonly store: StoredRateLimiters,
    private readonly name: string,
    ...options: LimiterOptions
  ) {
    super(...options);
    const rows = store.sql<{ key: string; until: number }>(
      'SELECT key, until FROM tallied WHERE tally = ? ORDER BY until',
    );
    for (const { key, until } of rows.all(name)) {
      const moments = this.timesByKey.get(key) ?? [];
      moments.push(until - this.windowMs);
      this.timesByKey.delete(key);
      this.timesByKey.set(key, moments);
    }
  }

  override add(key: string, weight = 1): void {
    super.add(key, weight);
    if (this.maxCount === Infinity) return;
    const row = [this.name, this.getStoredKey(key), Date.now() + this.windowMs];
    this.store.queueWrite(() => {
      for (let i = 0; i < weight; i++) this.store.sql('INSERT INTO tallied VALUES (?, ?, ?)').run(row);
    });
  }

  override clearKey(key: string): void {
    super.clearKey(key);
    const row = [this.name, this.getStoredKey(key)];
    this.store.queueWrite(() => this.store.sql('DELETE FROM tallied WHERE tally = ? AND key = ?').run(row));
  }

  protected override getStoredKey(key: string): string {
    return this.store.key.sign(this.name, key);
  }
}

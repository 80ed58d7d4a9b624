/** Rate limiters whose counts survive a restart, for wrong passwords and codes and for sent e-mails. */
import { DAY } from '../../../src/foundation/time/durations';
import type { Database } from '../../database';
import { type StatementCache, withoutDiskSync } from '../../database/prepared';
import type { ServerKey } from '../../secrets';
import { RateLimiter } from './rate-limiter';

type How = ConstructorParameters<typeof RateLimiter>;

/**
 * Creates these rate limiters and stores their counts in one database table. Keys are hashed with the server's key, so
 * the table doesn't reveal whom it counts.
 */
export class StoredRateLimiters {
  private unwritten: (() => void)[] = [];

  constructor(
    private readonly db: Database,
    readonly sql: StatementCache,
    readonly key: ServerKey,
  ) {}

  /** `name` tells what the limiter counts, and must be unique. */
  createLimiter(name: string, ...options: How): RateLimiter {
    return new KeptTally(this, name, ...options);
  }

  /**
   * Writes after the current step has finished. Its transaction may be rolled back because of a wrong code, but the
   * count must be stored, and before the client gets the response.
   */
  later(write: () => void): void {
    if (this.unwritten.push(write) === 1) queueMicrotask(() => this.write());
  }

  write(): void {
    const writes = this.unwritten;
    this.unwritten = [];
    if (writes.length === 0 || !this.db.open) return;
    try {
      withoutDiskSync(this.db, () => this.db.transaction(() => writes.forEach((write) => write()))());
    } catch (error) {
      console.error(`A restart would forget some wrong guesses: ${(error as Error).message}`);
    }
  }

  /** Deletes counts that have expired, or that were made before the clock was set back. */
  sweep(): void {
    this.write();
    const now = Date.now();
    this.sql('DELETE FROM tallied WHERE until NOT BETWEEN ? AND ?').run(now, now + DAY);
  }
}

class KeptTally extends RateLimiter {
  constructor(
    private readonly kept: StoredRateLimiters,
    private readonly name: string,
    ...options: How
  ) {
    super(...options);
    const rows = kept.sql<{ key: string; until: number }>(
      'SELECT key, until FROM tallied WHERE tally = ? ORDER BY until',
    );
    for (const { key, until } of rows.all(name)) {
      const moments = this.moments.get(key) ?? [];
      moments.push(until - this.spanMs);
      this.moments.delete(key);
      this.moments.set(key, moments);
    }
  }

  override add(key: string, weight = 1): void {
    super.add(key, weight);
    if (this.most === Infinity) return;
    const row = [this.name, this.nameOf(key), Date.now() + this.spanMs];
    this.kept.later(() => {
      for (let i = 0; i < weight; i++) this.kept.sql('INSERT INTO tallied VALUES (?, ?, ?)').run(row);
    });
  }

  override clearKey(key: string): void {
    super.clearKey(key);
    const row = [this.name, this.nameOf(key)];
    this.kept.later(() => this.kept.sql('DELETE FROM tallied WHERE tally = ? AND key = ?').run(row));
  }

  protected override nameOf(key: string): string {
    return this.kept.key.sign(this.name, key);
  }
}

/** The last revisions of each account's diary, sealed by its devices: the server can't read them. */
import type { Database } from '../database';
import type { Prepared } from '../database/prepared';
import { Refusal } from '../requests/refusal';

const KEPT = 3;

export interface Meta {
  rev: number;
  at: number;
  size: number;
}

const NO_COPY = { rev: 0, at: null, size: 0 };

export class Copies {
  constructor(
    private readonly db: Database,
    private readonly sql: Prepared,
  ) {}

  /** Newest first. */
  versions(account: string): Meta[] {
    return this.sql<Meta>('SELECT rev, at, size FROM copies WHERE account = ? ORDER BY rev DESC').all(account);
  }

  latest(account: string): Meta | null {
    return this.versions(account)[0] ?? null;
  }

  /** The latest without `rev`. One that is no longer kept is a conflict: the device then looks at what there is now. */
  read(account: string, rev = this.latest(account)?.rev ?? 0): Meta & { data: string } {
    const copy = this.sql<Meta & { data: string }>(
      'SELECT rev, at, size, data FROM copies WHERE account = ? AND rev = ?',
    ).get(account, rev);
    if (copy) return copy;
    if (rev > 0 && rev <= this.lastGiven(account)) throw this.conflict(account);
    throw new Refusal(404, 'not_found', 'The account has no such copy');
  }

  /** Writes the next revision, if the account still stands at the one that the device built on. */
  swap(account: string, baseRev: number, data: string): Meta {
    const write = this.db.transaction(() => {
      if (baseRev !== (this.latest(account)?.rev ?? 0)) throw this.conflict(account);
      const at = Date.now();
      const meta = { rev: Math.max(at, this.lastGiven(account) + 1), at, size: data.length };
      this.sql('UPDATE accounts SET last_rev = ? WHERE id = ?').run(meta.rev, account);
      const leaving = this.versions(account)[KEPT - 1]?.rev ?? 0;
      this.sql('DELETE FROM copies WHERE account = ? AND rev <= ?').run(account, leaving);
      this.sql('INSERT INTO copies VALUES (@account, @rev, @at, @size, @data)').run({ ...meta, account, data });
      return meta;
    });
    try {
      return write.immediate();
    } catch (error) {
      if ((error as { code?: string }).code !== 'SQLITE_FULL') throw error;
      throw new Refusal(507, 'no_space', 'The server has run out of space');
    }
  }

  deleteAll(account: string): void {
    this.sql('DELETE FROM copies WHERE account = ?').run(account);
  }

  /**
   * Outlives the copies: a device that still holds a number would take a new copy of that number for its own. Numbers
   * follow the clock, so a server that was put back to an older day gives none again that it has forgotten.
   */
  private lastGiven(account: string): number {
    return this.sql<{ rev: number }>('SELECT last_rev AS rev FROM accounts WHERE id = ?').get(account)?.rev ?? 0;
  }

  private conflict(account: string): Refusal {
    return new Refusal(409, 'conflict', 'The copy has changed meanwhile', this.latest(account) ?? NO_COPY);
  }
}

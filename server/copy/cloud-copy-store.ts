/**
 * The last revisions of each account's diary, sealed by its devices: the server can't read them. Each lies in parts, so
 * that neither its coming nor its going holds everybody else up.
 */
import type { Database } from '../database';
import { type Yielder, createYielder } from '../database/yielder';
import { type StatementCache, withoutDiskSync } from '../database/prepared';
import { HttpError } from '../requests/kit/http-error';
import type { UploadChunks } from './upload';

const KEPT = 3;

export interface CloudCopyRevision {
  rev: number;
  at: number;
  size: number;
}

const NO_COPY = { rev: 0, at: null, size: 0 };

export class CloudCopyStore {
  private readonly arriving = new Set<number>();

  constructor(
    private readonly db: Database,
    private readonly sql: StatementCache,
  ) {}

  /** Newest first. */
  versions(account: string): CloudCopyRevision[] {
    return this.sql<CloudCopyRevision>('SELECT rev, at, size FROM copies WHERE account = ? ORDER BY rev DESC').all(
      account,
    );
  }

  latest(account: string): CloudCopyRevision | null {
    return this.versions(account)[0] ?? null;
  }

  /** The one that goes when the next one comes. */
  findNextToDrop(account: string): CloudCopyRevision | undefined {
    return this.versions(account)[KEPT - 1];
  }

  /** The latest without `rev`. One that is no longer kept is a conflict: the device then looks at what there is now. */
  find(account: string, rev = this.latest(account)?.rev ?? 0): CloudCopyRevision & { parts: number } {
    const copy = this.sql<CloudCopyRevision & { parts: number }>(
      'SELECT rev, at, size, parts FROM copies WHERE account = ? AND rev = ?',
    ).get(account, rev);
    if (copy) return copy;
    if (rev > 0 && rev <= this.lastGiven(account)) throw this.conflict(account);
    throw new HttpError(404, 'not_found', 'The account has no such copy');
  }

  /** Ends when its turn has come: before that it can still be refused. */
  async read({ parts, size }: Pick<CloudCopyRevision, 'size'> & { parts: number }): Promise<AsyncGenerator<Buffer>> {
    const letOthersIn = createYielder();
    await letOthersIn();
    return this.partsOf(parts, size, letOthersIn);
  }

  /** Fails when the copy is replaced meanwhile, so that nobody takes a piece of it for the whole. */
  private async *partsOf(parts: number, size: number, letOthersIn: Yielder): AsyncGenerator<Buffer> {
    const partAt = this.sql<{ bytes: Buffer }>('SELECT bytes FROM copy_parts WHERE parts = ? AND start = ?');
    for (let at = 0; at < size;) {
      const bytes = partAt.get(parts, at)?.bytes;
      if (!bytes) throw new Error('The copy was replaced while it was read');
      yield bytes;
      at += bytes.length;
      await letOthersIn();
    }
  }

  /** Begins a copy that belongs to nobody yet. Unless it becomes a revision, it is cleared away. */
  beginUpload(): number {
    const parts = Number(this.sql('INSERT INTO loose_copies DEFAULT VALUES').run().lastInsertRowid);
    this.arriving.add(parts);
    return parts;
  }

  append(parts: number, start: number, bytes: Buffer): void {
    this.sql('INSERT INTO copy_parts VALUES (?, ?, ?)').run(parts, start, bytes);
  }

  /** Makes it the next revision, if the account still stands at the one that the device built on. */
  commitRevision(account: string, baseRev: number, parts: number, size: number): CloudCopyRevision {
    const write = this.db.transaction(() => {
      this.refuseOutdated(account, baseRev);
      const at = Date.now();
      const meta = { rev: Math.max(at, this.lastGiven(account) + 1), at, size };
      this.sql('UPDATE accounts SET last_rev = ? WHERE id = ?').run(meta.rev, account);
      const leaving = this.findNextToDrop(account)?.rev ?? 0;
      this.sql('DELETE FROM copies WHERE account = ? AND rev <= ?').run(account, leaving);
      this.sql('INSERT INTO copies VALUES (@account, @rev, @at, @size, @parts)').run({ ...meta, account, parts });
      this.sql('DELETE FROM loose_copies WHERE parts = ?').run(parts);
      return meta;
    });
    return write.immediate();
  }

  /** All of an upload. `confirm` refuses when the account's person has lost the right to it meanwhile. */
  async upload(account: string, baseRev: number, data: UploadChunks, confirm: () => void): Promise<CloudCopyRevision> {
    this.refuseOutdated(account, baseRev);
    const letOthersIn = createYielder();
    let parts = 0;
    try {
      parts = this.beginUpload();
      let size = 0;
      for (const bytes of data) {
        withoutDiskSync(this.db, () => this.append(parts, size, bytes));
        size += bytes.length;
        await letOthersIn();
      }
      confirm();
      return this.commitRevision(account, baseRev, parts, size);
    } catch (error) {
      if ((error as { code?: string }).code !== 'SQLITE_FULL') throw error;
      throw new HttpError(507, 'no_space', 'The server has run out of space');
    } finally {
      this.arriving.delete(parts);
    }
  }

  /** Overwrites what no account has any more: replaced revisions, and uploads that came to nothing. */
  async clear(): Promise<void> {
    const letOthersIn = createYielder();
    // Asked anew for each part: an upload may have become a revision since the list was read.
    const first = this.sql(
      `DELETE FROM copy_parts WHERE parts IN (SELECT parts FROM loose_copies WHERE parts = @parts)
       AND start = (SELECT min(start) FROM copy_parts WHERE parts = @parts)`,
    );
    for (const { parts } of this.sql<{ parts: number }>('SELECT parts FROM loose_copies').all()) {
      while (this.db.open && !this.arriving.has(parts)) {
        if (withoutDiskSync(this.db, () => first.run({ parts })).changes === 0) {
          this.sql('DELETE FROM loose_copies WHERE parts = ?').run(parts);
          break;
        }
        await letOthersIn();
      }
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

  private refuseOutdated(account: string, baseRev: number): void {
    if (baseRev !== (this.latest(account)?.rev ?? 0)) throw this.conflict(account);
  }

  private conflict(account: string): HttpError {
    return new HttpError(409, 'conflict', 'The copy has changed meanwhile', this.latest(account) ?? NO_COPY);
  }
}

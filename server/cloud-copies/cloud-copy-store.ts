/**
 * Stores the latest revisions of each account's diary, which the devices have encrypted. Each revision is stored in
 * parts, so that a large one doesn't block the server.
 */
import type { Database } from '../database';
import { type EventLoopYielder, createEventLoopYielder } from '../database/event-loop-yielder';
import { type StatementCache, runWithoutWaitingForDisk } from '../database/statement-cache';
import { HttpError } from '../requests/kit/http-error';
import type { UploadChunks } from './parse-cloud-copy-upload';

const MAX_REVISIONS = 3;

export interface CloudCopyRevision {
  rev: number;
  at: number;
  size: number;
}

const NO_COPY = { rev: 0, at: null, size: 0 };

export class CloudCopyStore {
  private readonly activeUploads = new Set<number>();

  constructor(
    private readonly db: Database,
    private readonly sql: StatementCache,
  ) {}

  /** Returns the stored revisions, the newest first. */
  listRevisions(account: string): CloudCopyRevision[] {
    return this.sql<CloudCopyRevision>('SELECT rev, at, size FROM copies WHERE account = ? ORDER BY rev DESC').all(
      account,
    );
  }

  findLatest(account: string): CloudCopyRevision | null {
    return this.listRevisions(account)[0] ?? null;
  }

  /** Returns the revision that will be deleted when the next one is stored, or undefined if none will be. */
  findNextToDrop(account: string): CloudCopyRevision | undefined {
    return this.listRevisions(account)[MAX_REVISIONS - 1];
  }

  /**
   * Returns a revision, by default the latest. Throws a conflict if the revision was already deleted, so that the
   * device requests the current state. Throws "not found" for any other revision that doesn't exist.
   */
  find(account: string, rev = this.findLatest(account)?.rev ?? 0): CloudCopyRevision & { parts: number } {
    const copy = this.sql<CloudCopyRevision & { parts: number }>(
      'SELECT rev, at, size, parts FROM copies WHERE account = ? AND rev = ?',
    ).get(account, rev);
    if (copy) return copy;
    if (rev > 0 && rev <= this.getLastRevision(account)) throw this.createConflictError(account);
    throw new HttpError(404, 'not_found', 'The account has no such copy');
  }

  /**
   * Returns the parts of the copy. First waits until the server has time, because a busy server can refuse the request
   * only before the first part is sent.
   */
  async read({ parts, size }: Pick<CloudCopyRevision, 'size'> & { parts: number }): Promise<AsyncGenerator<Buffer>> {
    const yieldToOthers = createEventLoopYielder();
    await yieldToOthers();
    return this.readParts(parts, size, yieldToOthers);
  }

  /**
   * Returns the copy part by part. Throws if the copy is deleted in the meantime, so that no device takes an incomplete
   * copy for a complete one.
   */
  private async *readParts(parts: number, size: number, yieldToOthers: EventLoopYielder): AsyncGenerator<Buffer> {
    const selectPart = this.sql<{ bytes: Buffer }>('SELECT bytes FROM copy_parts WHERE parts = ? AND start = ?');
    for (let position = 0; position < size;) {
      const bytes = selectPart.get(parts, position)?.bytes;
      if (!bytes) throw new Error('The copy was replaced while it was read');
      yield bytes;
      position += bytes.length;
      await yieldToOthers();
    }
  }

  /**
   * Begins an upload and returns its id. The upload doesn't belong to any account yet, and is deleted later unless it
   * becomes a revision.
   */
  beginUpload(): number {
    const parts = Number(this.sql('INSERT INTO loose_copies DEFAULT VALUES').run().lastInsertRowid);
    this.activeUploads.add(parts);
    return parts;
  }

  append(parts: number, start: number, bytes: Buffer): void {
    this.sql('INSERT INTO copy_parts VALUES (?, ?, ?)').run(parts, start, bytes);
  }

  /**
   * Turns an upload into the account's next revision. Throws if the latest revision is no longer the one on which the
   * device has based its changes.
   */
  commitRevision(account: string, baseRev: number, parts: number, size: number): CloudCopyRevision {
    const write = this.db.transaction(() => {
      this.checkBaseRevision(account, baseRev);
      const position = Date.now();
      const revision = { rev: Math.max(position, this.getLastRevision(account) + 1), at: position, size };
      this.sql('UPDATE accounts SET last_rev = ? WHERE id = ?').run(revision.rev, account);
      const droppedRevision = this.findNextToDrop(account)?.rev ?? 0;
      this.sql('DELETE FROM copies WHERE account = ? AND rev <= ?').run(account, droppedRevision);
      this.sql('INSERT INTO copies VALUES (@account, @rev, @at, @size, @parts)').run({ ...revision, account, parts });
      this.sql('DELETE FROM loose_copies WHERE parts = ?').run(parts);
      return revision;
    });
    return write.immediate();
  }

  /**
   * Stores a complete upload as a revision. `confirm` is called before the last step, and throws if the session has
   * ended in the meantime.
   */
  async upload(account: string, baseRev: number, data: UploadChunks, confirm: () => void): Promise<CloudCopyRevision> {
    this.checkBaseRevision(account, baseRev);
    const yieldToOthers = createEventLoopYielder();
    let parts = 0;
    try {
      parts = this.beginUpload();
      let size = 0;
      for (const bytes of data) {
        runWithoutWaitingForDisk(this.db, () => this.append(parts, size, bytes));
        size += bytes.length;
        await yieldToOthers();
      }
      confirm();
      return this.commitRevision(account, baseRev, parts, size);
    } catch (error) {
      if ((error as { code?: string }).code !== 'SQLITE_FULL') throw error;
      throw new HttpError(507, 'no_space', 'The server has run out of space');
    } finally {
      this.activeUploads.delete(parts);
    }
  }

  /** Deletes the parts of deleted revisions and of failed uploads. */
  async deleteUnused(): Promise<void> {
    const yieldToOthers = createEventLoopYielder();
    // Each deletion checks again that the parts are unused, because an upload may have become a revision since the list
    // was read.
    const first = this.sql(
      `DELETE FROM copy_parts WHERE parts IN (SELECT parts FROM loose_copies WHERE parts = @parts)
       AND start = (SELECT min(start) FROM copy_parts WHERE parts = @parts)`,
    );
    for (const { parts } of this.sql<{ parts: number }>('SELECT parts FROM loose_copies').all()) {
      while (this.db.open && !this.activeUploads.has(parts)) {
        if (runWithoutWaitingForDisk(this.db, () => first.run({ parts })).changes === 0) {
          this.sql('DELETE FROM loose_copies WHERE parts = ?').run(parts);
          break;
        }
        await yieldToOthers();
      }
    }
  }

  deleteAll(account: string): void {
    this.sql('DELETE FROM copies WHERE account = ?').run(account);
  }

  /**
   * Returns the highest revision number that the account has ever had. It is stored separately from the copies, because
   * all copies may be deleted, and a device could then mistake a new copy for an old one with the same number. The
   * numbers are based on the time, so none is used twice even after the server was restored from a backup.
   */
  private getLastRevision(account: string): number {
    return this.sql<{ rev: number }>('SELECT last_rev AS rev FROM accounts WHERE id = ?').get(account)?.rev ?? 0;
  }

  private checkBaseRevision(account: string, baseRev: number): void {
    if (baseRev !== (this.findLatest(account)?.rev ?? 0)) throw this.createConflictError(account);
  }

  private createConflictError(account: string): HttpError {
    return new HttpError(409, 'conflict', 'The copy has changed meanwhile', this.findLatest(account) ?? NO_COPY);
  }
}

/**
 * Stores pictures and videos in the database, in parts. They are deleted together with their post, article or profile.
 */
import { createEventLoopYielder } from '../database/event-loop-yielder';
import { runWithoutWaitingForDisk } from '../database/statement-cache';
import { runInTransaction, type DatabaseHandle } from '../database/handle';
import { createRandomToken } from '../secrets';
import type { Jpeg } from './jpeg';

const PART_BYTES = 256 * 1024;

export type MediaOwner = { record: number } | { article: string } | { profile: string };

export interface StoredFile {
  id: string;
  article: string | null;
  at: number;
  /** The file's MIME type, or null while the file is being uploaded. */
  type: string | null;
  size: number;
  w: number | null;
  h: number | null;
  /** A hash of the content, by which an article's file is recognised when it is sent again. Null if none was stored. */
  print: string | null;
}

export function getMediaUrlPath({ id }: StoredFile): string {
  return `/v1/media/${id}`;
}

export class MediaStore {
  constructor(private readonly store: DatabaseHandle) {}

  findById(id: string): StoredFile | undefined {
    return this.store.sql<StoredFile>('SELECT * FROM files WHERE id = ?').get(id);
  }

  /**
   * Returns the file with this id. Undefined if there is no such file, if its upload isn't complete, or if its post is
   * hidden.
   */
  findVisible(id: string): StoredFile | undefined {
    const hidden = 'SELECT 1 FROM records WHERE id = files.record AND hidden';
    return this.store
      .sql<StoredFile>(`SELECT * FROM files WHERE id = ? AND type NOT NULL AND NOT EXISTS (${hidden})`)
      .get(id);
  }

  /** Returns the complete files in the order of their upload. */
  listByOwner(owner: MediaOwner): StoredFile[] {
    const [column] = Object.keys(owner);
    return this.store
      .sql<StoredFile>(`SELECT * FROM files WHERE ${column} = @${column} AND type NOT NULL ORDER BY rowid`)
      .all(owner);
  }

  /**
   * Creates a file without data. Its id is long, because files can be loaded without a session, and nobody may guess
   * the ids of files in drafts.
   */
  beginUpload(owner: MediaOwner, fields: Pick<StoredFile, 'size'> & Partial<StoredFile>): string {
    const none = { record: null, article: null, profile: null, w: null, h: null, print: null };
    const id = createRandomToken(24);
    this.store
      .sql('INSERT INTO files VALUES (@id, @record, @article, @profile, @at, NULL, @size, @w, @h, @print)')
      .run({ ...none, ...fields, ...owner, id, at: Date.now() });
    return id;
  }

  /** Returns the id of an interrupted upload of the same file, if there is one. */
  findUnfinishedUpload(owner: MediaOwner, size: number, fingerprint: string): string | undefined {
    const [column] = Object.keys(owner);
    return this.store
      .sql<{ id: string }>(
        `SELECT id FROM files WHERE ${column} = @${column} AND type IS NULL AND size = @size AND print = @print`,
      )
      .get({ ...owner, size, print: fingerprint })?.id;
  }

  /** Returns how many bytes of the file have arrived. An interrupted upload continues from there. */
  getStoredBytes(id: string): number {
    const last = 'SELECT start + length(bytes) AS held FROM file_parts WHERE file = ? ORDER BY start DESC LIMIT 1';
    return this.store.sql<{ held: number }>(last).get(id)?.held ?? 0;
  }

  append(id: string, bytes: Buffer): void {
    runInTransaction(this.store, () => {
      const storedBytes = this.getStoredBytes(id);
      for (let at = 0; at < bytes.length; at += PART_BYTES) {
        this.store
          .sql('INSERT INTO file_parts VALUES (?, ?, ?)')
          .run(id, storedBytes + at, bytes.subarray(at, at + PART_BYTES));
      }
    });
  }

  finish(id: string, type: string): StoredFile {
    return this.store.sql('UPDATE files SET type = ? WHERE id = ? RETURNING *').get(type, id) as StoredFile;
  }

  addPicture(owner: MediaOwner, { bytes, w, h }: Jpeg, fingerprint: string | null = null): StoredFile {
    return runInTransaction(this.store, () => {
      const id = this.beginUpload(owner, { size: bytes.length, w, h, print: fingerprint });
      this.append(id, bytes);
      return this.finish(id, 'image/jpeg');
    });
  }

  /**
   * Returns the file's bytes from `from` up to, but not including, `to`. Files are stored in parts, and one call reads
   * only the part that contains `from`, so the result may be shorter than requested. Returns null if the file was
   * deleted in the meantime.
   */
  readPart(id: string, from: number, to: number): Buffer | null {
    const part = this.store
      .sql<{ start: number; bytes: Buffer }>(
        'SELECT start, bytes FROM file_parts WHERE file = ? AND start <= ? ORDER BY start DESC LIMIT 1',
      )
      .get(id, from);
    const bytes = part?.bytes.subarray(from - part.start, to - part.start);
    return bytes?.length ? bytes : null;
  }

  /** Reads the bytes of a file. Stops early if the file is deleted in the meantime. */
  *read(id: string, from: number, to: number): Generator<Buffer> {
    for (let at = from; at < to;) {
      const bytes = this.readPart(id, at, to);
      if (!bytes) return;
      yield bytes;
      at += bytes.length;
    }
  }

  /** Deletes the contents of the owner's files. The rows of the files are deleted together with the owner. */
  deleteContents(owner: MediaOwner | { account: string }): Promise<void> {
    const [column] = Object.keys(owner);
    const ofAccount = `SELECT files.id FROM records JOIN files ON record = records.id WHERE account = @account
      UNION ALL SELECT id FROM files WHERE profile = @account`;
    const files = column === 'account' ? ofAccount : `SELECT id FROM files WHERE ${column} = @${column}`;
    return this.deleteParts(this.store.sql<{ id: string }>(files).all(owner));
  }

  /** Deletes the parts one by one, because hundreds of megabytes in one step would block the server. */
  private async deleteParts(files: readonly { id: string }[]): Promise<void> {
    const { db, sql } = this.store;
    const first = 'SELECT min(start) FROM file_parts WHERE file = @id';
    const yieldToOthers = createEventLoopYielder();
    for (const { id } of files) {
      const next = () => sql(`DELETE FROM file_parts WHERE file = @id AND start = (${first})`).run({ id });
      while (db.open && runWithoutWaitingForDisk(db, next).changes > 0) await yieldToOthers();
    }
  }

  remove(id: string): void {
    this.store.sql('DELETE FROM files WHERE id = ?').run(id);
  }

  async deleteUnfinished(startedBefore: number): Promise<void> {
    const unfinished = 'files WHERE article NOT NULL AND type IS NULL AND at < ?';
    await this.deleteParts(this.store.sql<{ id: string }>(`SELECT id FROM ${unfinished}`).all(startedBefore));
    if (this.store.db.open) this.store.sql(`DELETE FROM ${unfinished}`).run(startedBefore);
  }
}

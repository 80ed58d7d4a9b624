import type Sqlite from 'better-sqlite3';
import { type Database, BUSY_TIMEOUT_MS } from './index';

export type StatementCache = <Row = unknown>(text: string) => Sqlite.Statement<unknown[], Row>;

/** Lets a statement stand where it is used, and still be compiled once. */
export function createStatementCache(db: Database): StatementCache {
  const known = new Map<string, Sqlite.Statement>();
  return <Row>(text: string) => {
    if (!known.has(text)) known.set(text, db.prepare(text));
    return known.get(text) as Sqlite.Statement<unknown[], Row>;
  };
}

/**
 * Waiting for the disk holds everybody up. A step that nobody relies on yet needn't: the next ordinary write waits for
 * it too.
 */
export function withoutDiskSync<Result>(db: Database, step: () => Result): Result {
  db.pragma('synchronous = NORMAL');
  try {
    return step();
  } finally {
    db.pragma('synchronous = FULL');
  }
}

const traced = new WeakSet<Database>();

/**
 * A deleted row is overwritten in the file, but stays in its journal until this is called. While somebody reads, as a
 * backup does, the journal can't be emptied: `retryTruncateJournal` then tries again.
 */
export function truncateJournal(db: Database): void {
  // SQLite would wait in the server's only thread.
  db.pragma('busy_timeout = 0');
  try {
    const [state] = db.pragma('wal_checkpoint(TRUNCATE)') as [{ busy: number }];
    if (state.busy) traced.add(db);
    else traced.delete(db);
  } finally {
    db.pragma(`busy_timeout = ${BUSY_TIMEOUT_MS}`);
  }
}

export function retryTruncateJournal(db: Database): void {
  if (traced.has(db)) truncateJournal(db);
}

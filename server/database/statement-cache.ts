/**
 * Caches prepared SQL statements. Also lets less important writes skip the wait for the disk, and empties SQLite's
 * write-ahead log, in which deleted data stays readable.
 */
import type Sqlite from 'better-sqlite3';
import { type Database, BUSY_TIMEOUT_MS } from './index';

export type StatementCache = <Row = unknown>(query: string) => Sqlite.Statement<unknown[], Row>;

/** Returns a function that compiles each SQL statement once and reuses it. */
export function createStatementCache(db: Database): StatementCache {
  const statements = new Map<string, Sqlite.Statement>();
  return <Row>(query: string) => {
    if (!statements.has(query)) statements.set(query, db.prepare(query));
    return statements.get(query) as Sqlite.Statement<unknown[], Row>;
  };
}

/**
 * Runs writes without waiting for the disk, because the wait blocks the whole server. Only for data that may be lost in
 * a power failure; the next ordinary write stores it safely.
 */
export function runWithoutWaitingForDisk<Result>(db: Database, work: () => Result): Result {
  db.pragma('synchronous = NORMAL');
  try {
    return work();
  } finally {
    db.pragma('synchronous = FULL');
  }
}

const untruncatedDatabases = new WeakSet<Database>();

/**
 * Empties the journal (SQLite's write-ahead log). Deleted rows are overwritten in the database file, but stay readable
 * in the journal until this is called. This isn't possible while another process reads the database, for example for a
 * backup; `retryWriteAheadLogTruncation` then tries again.
 */
export function truncateWriteAheadLog(db: Database): void {
  // SQLite must not wait for other processes here, because that would block the server.
  db.pragma('busy_timeout = 0');
  try {
    const [state] = db.pragma('wal_checkpoint(TRUNCATE)') as [{ busy: number }];
    if (state.busy) untruncatedDatabases.add(db);
    else untruncatedDatabases.delete(db);
  } catch (error) {
    // The deletion itself is already stored, so the request that has caused it must not fail, for example when the disk
    // is full.
    untruncatedDatabases.add(db);
    console.error(`Deleted data stays in the database's journal for now: ${(error as Error).message}`);
  } finally {
    db.pragma(`busy_timeout = ${BUSY_TIMEOUT_MS}`);
  }
}

/**
 * Empties SQLite's write-ahead log if `truncateWriteAheadLog` couldn't do so the last time, for example during a
 * backup.
 */
export function retryWriteAheadLogTruncation(db: Database): void {
  if (untruncatedDatabases.has(db)) truncateWriteAheadLog(db);
}

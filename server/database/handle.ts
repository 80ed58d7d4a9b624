import type { Database } from './index';
import type { StatementCache } from './statement-cache';

/** The database with its prepared statements, for the server and for `npm run admin`. */
export interface DatabaseHandle {
  db: Database;
  sql: StatementCache;
}

/**
 * Runs the work in a transaction that takes the write lock before its first read. Otherwise the transaction would fail
 * if another process, such as `npm run admin`, wrote between its first read and its first write.
 */
export function runInTransaction<Result>({ db }: DatabaseHandle, work: () => Result): Result {
  return db.transaction(work).immediate();
}

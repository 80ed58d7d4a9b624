import type { Database } from './index';
import type { StatementCache } from './statement-cache';

/** The database with its prepared statements, for the server and for `npm run admin`. */
export interface DatabaseHandle {
  db: Database;
  sql: StatementCache;
}

/**
 * Runs the work in a transaction. The transaction takes the write lock before its first read, because `npm run admin`
 * writes from another process.
 */
export function runInTransaction<Result>({ db }: DatabaseHandle, work: () => Result): Result {
  return db.transaction(work).immediate();
}

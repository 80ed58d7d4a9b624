import type { Database } from './index';
import type { StatementCache } from './prepared';

/** The database, as the server and the admin's command both hold it. */
export interface DatabaseHandle {
  db: Database;
  sql: StatementCache;
}

/** All or nothing. It takes the lock before it reads, since the admin's command writes from another process. */
export function inTransaction<Result>({ db }: DatabaseHandle, work: () => Result): Result {
  return db.transaction(work).immediate();
}

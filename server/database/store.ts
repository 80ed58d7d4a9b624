import type { Database } from './index';
import type { Prepared } from './prepared';

/** The database, as the server and the admin's command both hold it. */
export interface Store {
  db: Database;
  sql: Prepared;
}

/** All or nothing. It takes the lock before it reads, since the admin's command writes from another process. */
export function inTransaction<Result>({ db }: Store, work: () => Result): Result {
  return db.transaction(work).immediate();
}

import type Sqlite from 'better-sqlite3';
import type { Database } from './index';

export type Prepared = <Row = unknown>(text: string) => Sqlite.Statement<unknown[], Row>;

/** Lets a statement stand where it is used, and still be compiled once. */
export function prepared(db: Database): Prepared {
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
export function withoutWaiting<Result>(db: Database, step: () => Result): Result {
  db.pragma('synchronous = NORMAL');
  try {
    return step();
  } finally {
    db.pragma('synchronous = FULL');
  }
}

/** A deleted row is overwritten in the file, but stays in its journal until this is called. */
export function leaveNoTrace(db: Database): void {
  db.pragma('wal_checkpoint(TRUNCATE)');
}

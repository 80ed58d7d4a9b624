/** The browser's database, as far as it is needed: one table of values by name. */
import { waitAtMost } from '../time/waiting';
import { withIndexedDb } from './indexed-db';

const TABLE = 'texts';

/** Null deletes. */
export type RecordChange = readonly [name: string, text: string | null];

export function promisifyRequest<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((done, fail) => {
    request.addEventListener('success', () => done(request.result));
    request.addEventListener('error', () => fail(request.error));
  });
}

/** `outdated`: a newer app wants to bring a newer form of it, and waits until this page has closed it. */
export async function openDatabase(name: string, outdated?: () => unknown): Promise<IDBDatabase> {
  const database = await withIndexedDb((databases) => {
    const opening = databases.open(name, 1);
    opening.addEventListener('upgradeneeded', () => void opening.result.createObjectStore(TABLE));
    return promisifyRequest(opening);
  });
  database.addEventListener('versionchange', ({ newVersion }) => {
    if (newVersion !== null && outdated) outdated();
    // Another tab that deletes it needn't wait for this one.
    else database.close();
  });
  return database;
}

export function getObjectStore(
  database: IDBDatabase,
  mode: IDBTransactionMode = 'readonly',
  options?: IDBTransactionOptions,
): IDBObjectStore {
  return database.transaction(TABLE, mode, options).objectStore(TABLE);
}

/** A browser may close a database under the page: while it slept, or to empty it. */
export function isDatabaseClosed(database: IDBDatabase): boolean {
  try {
    getObjectStore(database);
    return false;
  } catch {
    return true;
  }
}

/** The whole table as it was at one moment. */
export async function readAllRecords(database: IDBDatabase): Promise<Map<string, unknown>> {
  const table = getObjectStore(database);
  const [names, values] = await Promise.all([promisifyRequest(table.getAllKeys()), promisifyRequest(table.getAll())]);
  return new Map(names.map((name, i) => [String(name), values[i]]));
}

/** Another tab has written something since. */
export class WriteConflict extends Error {}

/** A value that must stand there as it is expected: else nothing is written. */
export interface WriteCondition {
  name: string;
  holds(value: unknown): boolean;
}

/** In letters: so much at once keeps the page from answering. */
const MUCH = 1 << 24;
const PART = 1 << 22;

const lettersIn = (changes: readonly RecordChange[]): number =>
  changes.reduce((all, [, text]) => all + (text?.length ?? 0), 0);

/** Whether these changes are put one after another. Until the last one is, a page that closes leaves all as it was. */
export function isLargeWrite(changes: readonly RecordChange[]): boolean {
  return lettersIn(changes) > MUCH;
}

/** In letters. A browser fetches a longer text from the page while it writes. */
const LONG = 20_000;

const longIn = (changes: readonly RecordChange[]): string[] =>
  changes.flatMap(([name, text]) => ((text?.length ?? 0) > LONG ? name : []));

/**
 * A private window commits a long text before it has it, and when the page closes just then, nothing in the database can be
 * read any more. What was read back is there: until then a page that closes leaves all as it was.
 */
function commitOnceThere(table: IDBObjectStore, [name, ...others]: readonly string[]): void {
  if (name === undefined) table.transaction.commit();
  else table.get(name).addEventListener('success', () => commitOnceThere(table, others));
}

/** All of the changes or none. Completes when they are on the disk. */
export function writeInOneTransaction(
  database: IDBDatabase,
  changes: readonly RecordChange[],
  condition?: WriteCondition,
): Promise<void> {
  return new Promise((done, fail) => {
    const table = getObjectStore(database, 'readwrite', { durability: 'strict' });
    const { transaction } = table;
    // A transaction under which the browser closes the database says neither of its two words.
    const closed = (): void => fail(new Error('The database was closed'));
    database.addEventListener('close', closed);
    transaction.addEventListener('complete', () => done());
    transaction.addEventListener('abort', () => fail(transaction.error));
    for (const end of ['complete', 'abort'])
      transaction.addEventListener(end, () => database.removeEventListener('close', closed));
    const most = isLargeWrite(changes) ? PART : Infinity;
    const put = (from = 0): void => {
      try {
        for (let i = from, letters = 0; i < changes.length; i++) {
          const [name = '', text = null] = changes[i] ?? [];
          const request = text === null ? table.delete(name) : table.put(text, name);
          letters += text?.length ?? 0;
          if (letters > most) return request.addEventListener('success', () => put(i + 1));
        }
        // What is short is committed at once: a page that closes now wouldn't hear that it was put.
        commitOnceThere(table, longIn(changes));
      } catch (error) {
        fail(error);
        transaction.abort();
      }
    };
    if (!condition) return put();
    const asked = table.get(condition.name);
    asked.addEventListener('success', () => {
      if (condition.holds(asked.result)) return put();
      fail(new WriteConflict());
      transaction.abort();
    });
  });
}

/** A database that is slow to open doesn't hold the start back for longer. */
export function waitForDatabase(job: Promise<void>, limitMs: number): Promise<void> {
  return waitAtMost(
    limitMs,
    job.catch((error: unknown) => console.warn('database', error)),
  );
}

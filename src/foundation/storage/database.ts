/** Access to IndexedDB databases that have a single object store, in which texts are stored by name. */
import { waitAtMost } from '../time/waiting';
import { runWithIndexedDbAndRetry } from './indexed-db';

const STORE_NAME = 'texts';

/** The text to store under a name; null deletes the record. */
export type RecordChange = readonly [name: string, text: string | null];

export function promisifyRequest<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((done, fail) => {
    request.addEventListener('success', () => done(request.result));
    request.addEventListener('error', () => fail(request.error));
  });
}

/**
 * Opens a database. `onNewerAppVersion` is called when a newer version of the app wants to upgrade it, which is blocked
 * until this page has closed the database.
 */
export async function openDatabase(databaseName: string, onNewerAppVersion?: () => unknown): Promise<IDBDatabase> {
  const database = await runWithIndexedDbAndRetry((factory) => {
    const opening = factory.open(databaseName, 1);
    opening.addEventListener('upgradeneeded', () => void opening.result.createObjectStore(STORE_NAME));
    return promisifyRequest(opening);
  });
  database.addEventListener('versionchange', ({ newVersion }) => {
    if (newVersion !== null && onNewerAppVersion) onNewerAppVersion();
    // In all other cases this tab closes the database, so that it doesn't block another tab that wants to delete or
    // upgrade it.
    else database.close();
  });
  return database;
}

export function getObjectStore(
  database: IDBDatabase,
  mode: IDBTransactionMode = 'readonly',
  options?: IDBTransactionOptions,
): IDBObjectStore {
  return database.transaction(STORE_NAME, mode, options).objectStore(STORE_NAME);
}

/**
 * Whether the database is closed. A browser also closes databases by itself, for example while the device sleeps or
 * when the user clears the site's data.
 */
export function isDatabaseClosed(database: IDBDatabase): boolean {
  try {
    getObjectStore(database);
    return false;
  } catch {
    return true;
  }
}

/** Reads all records in one transaction, so that no other tab can change some of them in the meantime. */
export async function readAllRecords(database: IDBDatabase): Promise<Map<string, unknown>> {
  const table = getObjectStore(database);
  const [names, values] = await Promise.all([promisifyRequest(table.getAllKeys()), promisifyRequest(table.getAll())]);
  return new Map(names.map((name, i) => [String(name), values[i]]));
}

/**
 * Thrown when nothing was written because the `WriteCondition` wasn't fulfilled: another tab has written to the
 * database in the meantime.
 */
export class WriteConflictError extends Error {}

/** A transaction with this condition writes nothing unless the stored value of `name` fulfils the condition. */
export interface WriteCondition {
  name: string;
  holds(value: unknown): boolean;
}

/**
 * Changes with more characters than this in total are written in parts within one transaction, because writing them all
 * at once would block the page.
 */
const LARGE_WRITE_LENGTH = 1 << 24;
const PART_LENGTH = 1 << 22;

const countCharacters = (changes: readonly RecordChange[]): number =>
  changes.reduce((all, [, text]) => all + (text?.length ?? 0), 0);

/**
 * Whether the changes are written in several parts of one transaction. If the page closes before the last part, the
 * database is left unchanged.
 */
export function isLargeWrite(changes: readonly RecordChange[]): boolean {
  return countCharacters(changes) > LARGE_WRITE_LENGTH;
}

/**
 * A text with more characters than this is read back before its transaction is committed. A browser may copy a long
 * text only later, and reading it back proves that it has been copied.
 */
const LONG_TEXT_LENGTH = 20_000;

const listLongTexts = (changes: readonly RecordChange[]): string[] =>
  changes.flatMap(([name, text]) => ((text?.length ?? 0) > LONG_TEXT_LENGTH ? name : []));

/**
 * Commits a transaction after reading back its long texts. In private windows a browser may commit a long text before
 * it has copied it; if the page closes at that moment, the whole database becomes unreadable. A text that can be read
 * back has been copied.
 */
function commitAfterReadingBack(table: IDBObjectStore, [name, ...others]: readonly string[]): void {
  if (name === undefined) table.transaction.commit();
  else table.get(name).addEventListener('success', () => commitAfterReadingBack(table, others));
}

/** Writes either all changes or none. Resolves when they are on the disk. */
export function writeInOneTransaction(
  database: IDBDatabase,
  changes: readonly RecordChange[],
  condition?: WriteCondition,
): Promise<void> {
  return new Promise((done, fail) => {
    const table = getObjectStore(database, 'readwrite', { durability: 'strict' });
    const { transaction } = table;
    // A transaction fires neither "complete" nor "abort" when the browser closes the database under it.
    const closed = (): void => fail(new Error('The database was closed'));
    database.addEventListener('close', closed);
    transaction.addEventListener('complete', () => done());
    transaction.addEventListener('abort', () => fail(transaction.error));
    for (const end of ['complete', 'abort'])
      transaction.addEventListener(end, () => database.removeEventListener('close', closed));
    const maxLength = isLargeWrite(changes) ? PART_LENGTH : Infinity;
    const writeFrom = (from = 0): void => {
      try {
        for (let i = from, length = 0; i < changes.length; i++) {
          const [name = '', text = null] = changes[i] ?? [];
          const request = text === null ? table.delete(name) : table.put(text, name);
          length += text?.length ?? 0;
          if (length > maxLength) return request.addEventListener('success', () => writeFrom(i + 1));
        }
        // Short texts are committed at once, because a closing page wouldn't receive the "success" events anymore.
        commitAfterReadingBack(table, listLongTexts(changes));
      } catch (error) {
        fail(error);
        transaction.abort();
      }
    };
    if (!condition) return writeFrom();
    const conditionRequest = table.get(condition.name);
    conditionRequest.addEventListener('success', () => {
      if (condition.holds(conditionRequest.result)) return writeFrom();
      fail(new WriteConflictError());
      transaction.abort();
    });
  });
}

/**
 * Waits for the work, but for no longer than `timeoutMs`, so that a slow database doesn't block the app. The work
 * itself continues. Never rejects: an error is only logged.
 */
export function waitForDatabaseOrTimeout(work: Promise<void>, timeoutMs: number): Promise<void> {
  return waitAtMost(
    timeoutMs,
    work.catch((error: unknown) => console.warn('database', error)),
  );
}

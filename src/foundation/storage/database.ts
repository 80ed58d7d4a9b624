/** The browser's database, as far as it is needed: one table of values by name. */

const TABLE = 'texts';

export function answerOf<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((done, fail) => {
    request.addEventListener('success', () => done(request.result));
    request.addEventListener('error', () => fail(request.error));
  });
}

export async function openDatabase(name: string): Promise<IDBDatabase> {
  const opening = indexedDB.open(name, 1);
  opening.addEventListener('upgradeneeded', () => void opening.result.createObjectStore(TABLE));
  const database = await answerOf(opening);
  // Another tab that brings a newer form of it, or deletes it, needn't wait for this one.
  database.addEventListener('versionchange', () => database.close());
  return database;
}

export function tableOf(
  database: IDBDatabase,
  mode: IDBTransactionMode = 'readonly',
  options?: IDBTransactionOptions,
): IDBObjectStore {
  return database.transaction(TABLE, mode, options).objectStore(TABLE);
}

/** A database that is slow to open doesn't hold the start back for longer. */
export async function patiently(job: Promise<void>, limitMs: number): Promise<void> {
  const noticed = job.catch((error: unknown) => console.warn('database', error));
  await Promise.race([
    noticed,
    new Promise((done) => {
      setTimeout(done, limitMs);
    }),
  ]);
}

/**
 * Big records: whole copies of the diary, images and long time series. Like other records they are JSON stored under a
 * name, but they are read only on demand, and a browser keeps them in a database of their own. A write is on the disk
 * when its promise resolves with true. `store.clear` deletes all big records.
 */
import { native } from '../native';
import { promisifyRequest, openDatabase, getObjectStore, writeInOneTransaction } from './database';
import { runWithIndexedDbAndRetry } from './indexed-db';
import { hostFiles } from './host-files';
import { parseJson } from './parse-json';

let queue: Promise<unknown> = Promise.resolve();

/**
 * Runs the job as soon as all earlier jobs have ended. Returns `fallback` if the database can't be opened or refuses
 * the job.
 */
function queueDatabaseJob<Answer>(job: (database: IDBDatabase) => Promise<Answer>, fallback: Answer): Promise<Answer> {
  const work = async (): Promise<Answer> => {
    const database = await openDatabase('jovimar-big');
    return job(database).finally(() => database.close());
  };
  const answer = queue.then(() => runWithIndexedDbAndRetry(work));
  const settled = answer.catch((error: unknown) => {
    console.warn('database', error);
    return fallback;
  });
  queue = settled;
  return settled;
}

const readRecordNames = async (database: IDBDatabase): Promise<string[]> =>
  (await promisifyRequest(getObjectStore(database).getAllKeys())).map(String);

async function writeRecords(database: IDBDatabase, names: readonly string[], text: string | null): Promise<true> {
  await writeInOneTransaction(
    database,
    names.map((recordName) => [recordName, text]),
  );
  return true;
}

/** Returns false when the storage refuses the record; then the previous value stays. */
export function saveBigRecord(recordName: string, value: unknown): Promise<boolean> {
  const text = JSON.stringify(value) ?? 'null';
  if (native.available) return Promise.resolve(hostFiles.writeListed(recordName, text));
  return queueDatabaseJob<boolean>((database) => writeRecords(database, [recordName], text), false);
}

/** Returns null for a missing or unreadable record. */
export async function loadBigRecord<Value = unknown>(recordName: string): Promise<Value | null> {
  if (native.available) return parseJson<Value>(hostFiles.read(recordName));
  const read = (database: IDBDatabase) =>
    promisifyRequest<string | undefined>(getObjectStore(database).get(recordName));
  return parseJson<Value>((await queueDatabaseJob(read, undefined)) ?? null);
}

/** Returns whether the record is gone. */
export function deleteBigRecord(recordName: string): Promise<boolean> {
  if (native.available) return Promise.resolve(hostFiles.deleteListed([recordName]));
  return queueDatabaseJob<boolean>((database) => writeRecords(database, [recordName], null), false);
}

/**
 * Returns the sorted names of the big records that begin with `prefix`. The list is also empty if the storage can't be
 * read.
 */
export async function listBigRecordNames(prefix = ''): Promise<string[]> {
  const names = native.available ? hostFiles.listed() : await queueDatabaseJob(readRecordNames, []);
  return names.filter((recordName) => recordName.startsWith(prefix)).toSorted();
}

export function deleteAllBigRecords(): Promise<boolean> {
  if (native.available) return Promise.resolve(hostFiles.deleteListed(hostFiles.listed()));
  if (typeof indexedDB === 'undefined') return Promise.resolve(true);
  return queueDatabaseJob<boolean>(
    async (database) => writeRecords(database, await readRecordNames(database), null),
    false,
  );
}

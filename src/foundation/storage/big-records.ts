/**
 * Big records: whole copies of the diary, pictures, long rows of samples. They are JSON under a name, like the small
 * ones, but are read only when asked for and take none of the diary's room. Every answer comes when the disk has it.
 * `clear` of the store deletes them all.
 */
import { native } from '../native';
import { promisifyRequest, openDatabase, getObjectStore, writeInOneTransaction } from './database';
import { withIndexedDb } from './indexed-db';
import { hostFiles } from './host-files';
import { parseJson } from './parse-json';

let queue: Promise<unknown> = Promise.resolve();

/** Jobs run in the order in which they were asked for. */
function inDatabase<Answer>(job: (database: IDBDatabase) => Promise<Answer>, refused: Answer): Promise<Answer> {
  const work = async (): Promise<Answer> => {
    const database = await openDatabase('jovimar-big');
    return job(database).finally(() => database.close());
  };
  const answer = queue.then(() => withIndexedDb(work));
  const told = answer.catch((error: unknown) => {
    console.warn('database', error);
    return refused;
  });
  queue = told;
  return told;
}

const namesIn = async (database: IDBDatabase): Promise<string[]> =>
  (await promisifyRequest(getObjectStore(database).getAllKeys())).map(String);

async function change(database: IDBDatabase, names: readonly string[], text: string | null): Promise<true> {
  await writeInOneTransaction(
    database,
    names.map((name) => [name, text]),
  );
  return true;
}

/** False when it was refused; what had the name before is still there then. */
export function saveBig(name: string, value: unknown): Promise<boolean> {
  const text = JSON.stringify(value) ?? 'null';
  if (native.available) return Promise.resolve(hostFiles.writeListed(name, text));
  return inDatabase<boolean>((database) => change(database, [name], text), false);
}

/** Null when there is none, or when it can't be read. */
export async function loadBig<Value = unknown>(name: string): Promise<Value | null> {
  if (native.available) return parseJson<Value>(hostFiles.read(name));
  const read = (database: IDBDatabase) => promisifyRequest<string | undefined>(getObjectStore(database).get(name));
  return parseJson<Value>((await inDatabase(read, undefined)) ?? null);
}

/** Answers whether it is gone. */
export function clearBig(name: string): Promise<boolean> {
  if (native.available) return Promise.resolve(hostFiles.deleteListed([name]));
  return inDatabase<boolean>((database) => change(database, [name], null), false);
}

/** The names that begin so, sorted. */
export async function bigNames(start = ''): Promise<string[]> {
  const names = native.available ? hostFiles.listed() : await inDatabase(namesIn, []);
  return names.filter((name) => name.startsWith(start)).toSorted();
}

export function deleteAllBigRecords(): Promise<boolean> {
  if (native.available) return Promise.resolve(hostFiles.deleteListed(hostFiles.listed()));
  if (typeof indexedDB === 'undefined') return Promise.resolve(true);
  return inDatabase<boolean>(async (database) => change(database, await namesIn(database), null), false);
}

/**
 * Cache records: candles, hourly prices, lists of pairs, logos and other data that can be downloaded again. In a
 * browser they have a database of their own, because they would fill up the small local storage. The database is
 * asynchronous, so all its records are read into memory at the start: after that, reads are synchronous and writes
 * happen in the background. Without a database the records last as long as the page.
 */
import { joinChannel } from './channel';
import { promisifyRequest, openDatabase, waitForDatabase, readAllRecords, getObjectStore } from './database';
import { onDatabasesLost } from './indexed-db';
import { QZ } from '../qz';
import { ignoreFailure } from '../time/waiting';

const REMAKEABLE_NAMES = [
  'c-.*',
  'cidx',
  'chartmem',
  'mkt-1h.*',
  'btc-1d',
  'pairs',
  'bigtape',
  'fxbanks',
  'cbr',
  'tvspark',
  'jump',
  'lib',
  'tv-logos',
  'logo-bad',
  'liq-(?!seen).*',
  'mk-(?!seen).*',
].join('|');
const REMAKEABLE = new RegExp(`^qz-(?:${REMAKEABLE_NAMES})$`);
const PATIENCE_MS = 1500;
/** In characters. */
const LONG = 50_000;

const texts = new Map<string, string>();
/** Records that were changed before the database was open; their texts in the database are outdated. */
const touched = new Set<string>();
let database: IDBDatabase | null = null;
/** Tells other tabs of changes, so that they don't overwrite newer records with older ones. */
let tellOthers: (news: News) => void = () => {};

const open = (): Promise<IDBDatabase> => openDatabase('jovimar-caches');

export function isCacheRecord(name: string): boolean {
  return REMAKEABLE.test(name);
}

function change(name: string, text: string | null): void {
  touched.add(name);
  try {
    const table = database && getObjectStore(database, 'readwrite');
    if (text === null) table?.delete(name);
    else table?.put(text, name);
    if (table) touched.delete(name);
  } catch (error) {
    console.warn(`cache ${name}`, error);
  }
}

function writeTouched(): void {
  for (const name of touched) change(name, texts.get(name) ?? null);
}

async function read(): Promise<void> {
  const opened = await open();
  const found = await readAllRecords(opened);
  database = opened;
  for (const [name, text] of found) if (!touched.has(name)) texts.set(name, String(text));
  writeTouched();
}

async function openAgain(): Promise<void> {
  database = await open();
  writeTouched();
}

/**
 * The name and text of a changed record. A long text isn't sent: other tabs read it from the database. Null means
 * deleted.
 */
type News = [name: string, text?: string | null];

async function follow(news: News): Promise<void> {
  const [name] = news;
  if (!database) touched.add(name);
  const text =
    news[1] === undefined && database ? await promisifyRequest<string>(getObjectStore(database).get(name)) : news[1];
  if (text == null) texts.delete(name);
  else texts.set(name, text);
  QZ.emit('aux:changed', name);
}

export async function openCaches(): Promise<void> {
  if (typeof indexedDB === 'undefined') return;
  tellOthers = joinChannel<News>(
    'jovimar-caches',
    (news) => void follow(news).catch((error: unknown) => console.warn('cache', error)),
  );
  onDatabasesLost(() => database && ignoreFailure(openAgain()));
  await waitForDatabase(read(), PATIENCE_MS);
}

export function readCache(name: string): string | null {
  return texts.get(name) ?? null;
}

function tell(name: string, text: string | null): void {
  tellOthers(text !== null && text.length > LONG ? [name] : [name, text]);
}

export function writeCache(name: string, text: string): void {
  texts.set(name, text);
  change(name, text);
  tell(name, text);
}

export function deleteCache(name: string): void {
  texts.delete(name);
  change(name, null);
  tell(name, null);
}

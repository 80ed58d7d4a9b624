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

const CACHE_NAME_PATTERNS = [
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
const CACHE_NAME = new RegExp(`^qz-(?:${CACHE_NAME_PATTERNS})$`);
const OPEN_TIMEOUT_MS = 1500;
/** The maximum length in characters. Other tabs read a longer record from the database. */
const MAX_MESSAGE_LENGTH = 50_000;

const texts = new Map<string, string>();
/** Records that were changed before the database was open; their texts in the database are outdated. */
const unwrittenNames = new Set<string>();
let database: IDBDatabase | null = null;
/** Tells other tabs of changes, so that they don't overwrite newer records with older ones. */
let tellOthers: (news: CacheChange) => void = () => {};

const openCacheDatabase = (): Promise<IDBDatabase> => openDatabase('jovimar-caches');

export function isCacheRecord(name: string): boolean {
  return CACHE_NAME.test(name);
}

function writeToDatabase(name: string, text: string | null): void {
  unwrittenNames.add(name);
  try {
    const table = database && getObjectStore(database, 'readwrite');
    if (text === null) table?.delete(name);
    else table?.put(text, name);
    if (table) unwrittenNames.delete(name);
  } catch (error) {
    console.warn(`cache ${name}`, error);
  }
}

function writeUnwritten(): void {
  for (const name of unwrittenNames) writeToDatabase(name, texts.get(name) ?? null);
}

async function readDatabase(): Promise<void> {
  const opened = await openCacheDatabase();
  const found = await readAllRecords(opened);
  database = opened;
  for (const [name, text] of found) if (!unwrittenNames.has(name)) texts.set(name, String(text));
  writeUnwritten();
}

async function reopenDatabase(): Promise<void> {
  database = await openCacheDatabase();
  writeUnwritten();
}

/**
 * The name and text of a changed record. A long text isn't sent: other tabs read it from the database. Null means
 * deleted.
 */
type CacheChange = [name: string, text?: string | null];

async function applyOtherTabsChange(news: CacheChange): Promise<void> {
  const [name] = news;
  if (!database) unwrittenNames.add(name);
  const text =
    news[1] === undefined && database ? await promisifyRequest<string>(getObjectStore(database).get(name)) : news[1];
  if (text == null) texts.delete(name);
  else texts.set(name, text);
  QZ.emit('aux:changed', name);
}

export async function loadCacheRecords(): Promise<void> {
  if (typeof indexedDB === 'undefined') return;
  tellOthers = joinChannel<CacheChange>(
    'jovimar-caches',
    (news) => void applyOtherTabsChange(news).catch((error: unknown) => console.warn('cache', error)),
  );
  onDatabasesLost(() => database && ignoreFailure(reopenDatabase()));
  await waitForDatabase(readDatabase(), OPEN_TIMEOUT_MS);
}

export function readCacheRecord(name: string): string | null {
  return texts.get(name) ?? null;
}

function notifyOtherTabs(name: string, text: string | null): void {
  tellOthers(text !== null && text.length > MAX_MESSAGE_LENGTH ? [name] : [name, text]);
}

export function writeCacheRecord(name: string, text: string): void {
  texts.set(name, text);
  writeToDatabase(name, text);
  notifyOtherTabs(name, text);
}

export function deleteCacheRecord(name: string): void {
  texts.delete(name);
  writeToDatabase(name, null);
  notifyOtherTabs(name, null);
}

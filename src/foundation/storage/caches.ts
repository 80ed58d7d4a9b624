/**
 * Cache records: candles, hourly prices, lists of pairs, logos and other data that can be downloaded again. In a
 * browser they have a database of their own, because they would fill up the small local storage. The database is
 * asynchronous, so all its records are read into memory at the start: after that, reads are synchronous and writes
 * happen in the background. Without a database the records last as long as the page.
 */
import { openBroadcastChannel } from './channel';
import { promisifyRequest, openDatabase, waitForDatabaseOrTimeout, readAllRecords, getObjectStore } from './database';
import { registerDatabaseReopener } from './indexed-db';
import { emit } from '../bus';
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
/**
 * The maximum length, in characters, of a record that is sent to the other tabs. They read a longer one from the
 * database.
 */
const MAX_MESSAGE_LENGTH = 50_000;

const texts = new Map<string, string>();
/** The names of changed records whose new texts aren't in the database yet, because it wasn't open or refused them. */
const unwrittenNames = new Set<string>();
let database: IDBDatabase | null = null;
/** Tells the other browser tabs about a changed cache record, so that they don't overwrite it with an older one. */
let sendToOtherTabs: (change: CacheChange) => void = () => {};

const openCacheDatabase = (): Promise<IDBDatabase> => openDatabase('jovimar-caches');

export function isCacheRecord(recordName: string): boolean {
  return CACHE_NAME.test(recordName);
}

function writeToDatabase(recordName: string, text: string | null): void {
  unwrittenNames.add(recordName);
  try {
    const table = database && getObjectStore(database, 'readwrite');
    if (text === null) table?.delete(recordName);
    else table?.put(text, recordName);
    if (table) unwrittenNames.delete(recordName);
  } catch (error) {
    console.warn(`cache ${recordName}`, error);
  }
}

function writeUnwritten(): void {
  for (const recordName of unwrittenNames) writeToDatabase(recordName, texts.get(recordName) ?? null);
}

async function readDatabase(): Promise<void> {
  const opened = await openCacheDatabase();
  const found = await readAllRecords(opened);
  database = opened;
  for (const [recordName, text] of found) if (!unwrittenNames.has(recordName)) texts.set(recordName, String(text));
  writeUnwritten();
}

async function reopenDatabase(): Promise<void> {
  database = await openCacheDatabase();
  writeUnwritten();
}

/**
 * The name and the new text of a changed cache record. The text is null for a deleted record. It is left out if it is
 * too long to send; other tabs then read it from the database.
 */
type CacheChange = [name: string, text?: string | null];

async function applyOtherTabsChange(change: CacheChange): Promise<void> {
  const [recordName] = change;
  if (!database) unwrittenNames.add(recordName);
  const text =
    change[1] === undefined && database
      ? await promisifyRequest<string>(getObjectStore(database).get(recordName))
      : change[1];
  if (text == null) texts.delete(recordName);
  else texts.set(recordName, text);
  emit('aux:changed', recordName);
}

export async function preloadCacheRecords(): Promise<void> {
  if (typeof indexedDB === 'undefined') return;
  sendToOtherTabs = openBroadcastChannel<CacheChange>(
    'jovimar-caches',
    (change) => void applyOtherTabsChange(change).catch((error: unknown) => console.warn('cache', error)),
  );
  registerDatabaseReopener(() => database && ignoreFailure(reopenDatabase()));
  await waitForDatabaseOrTimeout(readDatabase(), OPEN_TIMEOUT_MS);
}

export function readCacheRecord(recordName: string): string | null {
  return texts.get(recordName) ?? null;
}

function notifyOtherTabs(recordName: string, text: string | null): void {
  sendToOtherTabs(text !== null && text.length > MAX_MESSAGE_LENGTH ? [recordName] : [recordName, text]);
}

export function writeCacheRecord(recordName: string, text: string): void {
  texts.set(recordName, text);
  writeToDatabase(recordName, text);
  notifyOtherTabs(recordName, text);
}

export function deleteCacheRecord(recordName: string): void {
  texts.delete(recordName);
  writeToDatabase(recordName, null);
  notifyOtherTabs(recordName, null);
}

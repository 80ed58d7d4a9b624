/**
 * A browser brings its small storage to the disk when it finds time: with a large diary, up to half an hour
 * later. Were it killed meanwhile, or the power cut, all entries since then would be gone. So each change of
 * the diary's files also goes into the browser's database, which is on the disk at once. Both know the number
 * of the change, and at the start a storage that fell behind is filled from the copy.
 */
import { answerOf, openDatabase, patiently, tableOf } from './database';
import { native } from '../native';
import { AUX_KEY, deleteKey, DIARY, DIARY_KEY, NOTE_KEY, readKey, writeKey } from './device';
import { leads } from './lead';

type Texts = [key: string, text: string][];

/** What the database holds: the diary's texts, and the number of the change that they are of. */
const TEXTS = 'texts';
const CHANGE = 'change';
const CHANGE_KEY = 'qz-change';
const COPIED = [DIARY_KEY, NOTE_KEY, `${AUX_KEY}portfolios`, `${AUX_KEY}pf-`, `${AUX_KEY}${DIARY}-`];
const PATIENCE_MS = 3000;
const LOOK_MS = 20;
/** What is changed while there is no database leaves every earlier copy behind. */
const FAR = 1_000_000;

let database: IDBDatabase | null = null;
/** The diary may be open already: nothing is changed under it. */
let late = false;
let planned = false;

function textsNow(): Texts {
  const keys = Object.keys(localStorage).filter((key) => COPIED.some((start) => key.startsWith(start)));
  return keys.map((key) => [key, readKey(key) ?? '']);
}

function lastChange(): number {
  return Number(readKey(CHANGE_KEY));
}

/** Always as long, so that a full storage takes it too. */
function count(change: number): boolean {
  return writeKey(CHANGE_KEY, String(change).padStart(16, '0'));
}

function fill(texts: Texts): boolean {
  for (const [key] of textsNow()) deleteKey(key);
  return texts.every(([key, text]) => writeKey(key, text));
}

async function copied(from: IDBDatabase): Promise<number> {
  return (await answerOf<number | undefined>(tableOf(from).get(CHANGE))) ?? 0;
}

/** What another tab has written arrives in this one a moment later, in order. */
async function arrival(change: number, enough: () => boolean = () => false): Promise<void> {
  const end = performance.now() + PATIENCE_MS;
  while (lastChange() < change && !enough() && performance.now() < end) {
    await new Promise((done) => {
      setTimeout(done, LOOK_MS);
    });
  }
}

async function read(): Promise<void> {
  const opened = await openDatabase('jovimar-diary');
  const change = await copied(opened);
  // While another tab lives, so does the browser: its storage is whole, and arrives here.
  await arrival(change, leads);
  const texts = lastChange() < change ? await answerOf<Texts>(tableOf(opened).get(TEXTS)) : null;
  database = opened;
  if (!texts || late || !leads()) return;
  const before = textsNow();
  if (fill(texts)) count(change);
  else fill(before);
}

export async function openCopy(): Promise<void> {
  if (typeof indexedDB !== 'undefined') await patiently(read(), PATIENCE_MS);
  late = true;
}

/** Completes when this tab sees what the others have written, those that closed a moment ago too. */
export async function caughtUp(): Promise<void> {
  if (database) await arrival(await copied(database).catch(() => 0));
}

function write(): void {
  planned = false;
  const change = lastChange() + (database ? 1 : FAR);
  if (!count(change) || !database) return;
  try {
    const table = tableOf(database, 'readwrite', { durability: 'strict' });
    table.put(textsNow(), TEXTS);
    table.put(change, CHANGE);
    // A page that closes now doesn't hear that both were put.
    table.transaction.commit();
  } catch (error) {
    console.warn('copy', error);
  }
}

/** After a change of the diary's files. Portfolios that change places do so within one task, and are copied after it. */
export function keepCopy(): void {
  if (native.available || planned) return;
  planned = true;
  queueMicrotask(write);
}

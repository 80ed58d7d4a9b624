/**
 * The diary's files in a browser: the open diary, the other portfolios, their list, and the tabs' notes.
 *
 * They live in the browser's database, which has room for them and is on the disk at once, but only answers later.
 * So every tab holds them in memory as well, where they are read and changed without waiting. What one task changed
 * is written in one transaction: a switch of portfolios or a restore outlives a kill whole or not at all. `settled`
 * answers whether it was written; then the other tabs are told. What was refused goes along with the next write.
 */
import { copyNumber } from './copy';
import { type Change, isMuch, Overtaken } from './database';
import { type Disk, openDisk, smallStorage } from './disk';
import { DIARY, isNote, isSmall } from './keys';
import { hasLocks, leads } from './lead';

interface News {
  changes: Change[];
  /** Files that changed as well and are too long to be passed on: whoever hears of them reads them from the disk. */
  names?: string[];
  /** Of the write; a tab that doesn't lead has none. */
  number: number | null;
}

type Hears = (name: string, text: string | null) => void;

/** In letters. */
const LONG = 50_000;

const files = new Map<string, string>();
let disk: Disk = smallStorage;
let opening: Promise<void> | null = null;

/** Changes in their order, until they are written. */
let waiting: Change[] = [];
/** Those of them that a transaction holds now. */
const underWay = new Set<Change>();
/** What the disk still holds of the files that wait: one that is put back as it was needs no room. */
const onDisk = new Map<string, string | null>();
const told = new WeakSet<Change>();
/** Files that were found in an older place: the first write of a tab that leads takes them along. */
let unwritten: string[] = [];
/** Files that the person has deleted: they may go even when nothing else can be written. */
const unwanted = new Set<string>();
let writes = 0;
let planned: Promise<boolean> | null = null;
let last = Promise.resolve(true);
/** A write that takes seconds, as that of a restored copy. */
let long: Promise<unknown> | null = null;
/** Of the last write that this tab knows of, and of the last one that it has read from the disk. */
let number = 0;
let numberRead = 0;
/** Of every write that this tab made or heard of. */
const seen = new Set<number>();

let others: BroadcastChannel | null = null;
let hears: Hears = () => {};
let followsOvertaker: () => unknown = () => {};
/** How many readings of the disk are under way, and what other tabs tell meanwhile. */
let readings = 0;
const heardMeanwhile: News[] = [];
/** A page that closes won't hear the disk's answer. */
let closing = false;

function hold(name: string, text: string | null): void {
  if (text === null) files.delete(name);
  else files.set(name, text);
}

const isLong = ([name, text]: Change): boolean => !isNote(name) && (text?.length ?? 0) > LONG;

function tell(changes: readonly Change[], numbered: number | null): void {
  const news = changes.filter((change) => !told.has(change));
  for (const change of news) told.add(change);
  const long = disk.readOne ? news.filter(isLong) : [];
  const message: News = {
    changes: news.filter((change) => !long.includes(change)),
    names: long.map(([name]) => name),
    number: numbered,
  };
  others?.postMessage(message); // oxlint-disable-line unicorn/require-post-message-target-origin -- a channel has none
}

function take(news: News): void {
  const old = news.number !== null && news.number <= numberRead;
  if (news.number !== null) seen.add(news.number);
  number = Math.max(number, news.number ?? 0);
  if (news.number !== null && !old) unwritten = [];
  for (const [name, text] of news.changes) {
    if (old && !isNote(name)) continue;
    hold(name, text);
    hears(name, text);
  }
}

/** What other tabs tell while the disk is read comes after what was found there. */
async function whileReading(find: () => Promise<News>): Promise<void> {
  readings++;
  try {
    take(await find());
  } finally {
    if (--readings === 0) heardMeanwhile.splice(0).forEach(follow);
  }
}

async function withLongOnes({ names = [], changes, number }: News): Promise<News> {
  const texts = await Promise.all(
    names.map(async (name): Promise<Change> => [name, (await disk.readOne?.(name)) ?? null]),
  );
  // What is gone again by now was told in a message of its own.
  return { changes: [...texts.filter(([, text]) => text !== null), ...changes], number };
}

function follow(news: News): void {
  if (readings > 0) heardMeanwhile.push(news);
  else if (!news.names?.length) take(news);
  else whileReading(() => withLongOnes(news)).catch((error: unknown) => console.warn('database', error));
}

/** Null when another tab has written files that this one hasn't heard of: nothing was written over them. */
async function taken(changes: readonly Change[], numbered: number | null): Promise<boolean | null> {
  const needed = [...new Map(changes)].filter(([name, text]) => writes > 0 || text !== onDisk.get(name));
  writes++;
  try {
    await disk.write(needed, numbered, hasLocks() ? undefined : (last) => last === 0 || seen.has(last));
    for (const [name] of changes) onDisk.delete(name);
    return true;
  } catch (error) {
    if (error instanceof Overtaken) return null;
    console.warn('the storage is full or closed', error);
    return false;
  } finally {
    writes--;
  }
}

/** Deletes what the person has given up. False when that can't help. */
async function madeRoom(): Promise<boolean> {
  const gone = [...unwanted].filter((name) => !files.has(name)).map((name): Change => [name, null]);
  unwanted.clear();
  return gone.length > 0 && Boolean(await taken(gone, null));
}

/** Opens a disk that was closed. Nothing is known of what it still holds, so every file is written again. */
async function reopened(): Promise<boolean> {
  if (!(await disk.reopen())) return false;
  onDisk.clear();
  unwritten = shelvedNames();
  return true;
}

/** Each write of files has a number of its own, also when two tabs write at the same moment. */
function nextNumber(): number {
  number = Math.floor(Math.max(number, copyNumber())) + 1 + (hasLocks() ? 0 : Math.random());
  seen.add(number);
  return number;
}

/** Without locks two tabs may lead for a moment. The notes are on the disk, so the file that came first is followed. */
async function followOvertaker(): Promise<boolean> {
  waiting = waiting.filter(([name, text]) => name !== DIARY && !(isNote(name) && text === null));
  for (const [name, text] of waiting) hold(name, text);
  await read(DIARY);
  followsOvertaker();
  return isSettled() || plan();
}

async function write(mayReopen: boolean): Promise<boolean> {
  // Else all that it writes would be written once more.
  if (long) await long;
  planned = null;
  if (leads()) waiting.push(...unwritten.splice(0).map((name): Change => [name, shelved(name)]));
  // The transaction before this one may still fail, so its files are written again. A note stands for itself.
  const changes = waiting.filter((change) => leads() || !underWay.has(change));
  if (changes.length === 0) return true;
  const numbered = leads() && changes.some(([name]) => !isSmall(name)) ? nextNumber() : null;
  for (const change of changes) underWay.add(change);
  // What may be refused because of another tab's files mustn't take the notes with it.
  const notes = numbered === null || hasLocks() ? [] : changes.filter(([name, text]) => isNote(name) && text !== null);
  const writing = notes.length > 0 ? taken(notes, null).then(() => taken(changes, numbered)) : taken(changes, numbered);
  if (closing) tell(changes, numbered);
  if (isMuch(changes)) long = writing;
  const ok = await writing;
  if (long === writing) long = null;
  for (const change of changes) underWay.delete(change);
  if (ok === null) return followOvertaker();
  if (!ok && mayReopen && (await reopened())) return plan(false);
  if (!ok) return (await madeRoom()) && plan();
  tell(changes, numbered);
  waiting = waiting.filter((change) => !told.has(change));
  if (isSettled()) unwanted.clear();
  return true;
}

function plan(mayReopen = true): Promise<boolean> {
  planned ??= Promise.resolve().then(() => write(mayReopen));
  last = planned;
  return planned;
}

export function shelved(name: string): string | null {
  return files.get(name) ?? null;
}

export function shelvedNames(): string[] {
  return [...files.keys()];
}

/** Null deletes. */
export function shelve(name: string, text: string | null): void {
  if (text === null && !files.has(name)) return;
  if (!unwritten.includes(name) && !waiting.some(([other]) => other === name)) onDisk.set(name, shelved(name));
  hold(name, text);
  // The other tabs need every note, and of a file its last text.
  if (!isNote(name)) waiting = waiting.filter(([other, older]) => other !== name || older === null);
  waiting.push([name, text]);
  void plan();
}

/** A file that was deleted just now makes room, also when the rest of the write is refused. */
export function giveUp(name: string): void {
  unwanted.add(name);
}

export function isSettled(): boolean {
  return waiting.length === 0;
}

/** Whether everything that was changed so far is on the disk. What was refused before is tried again. */
export function settled(): Promise<boolean> {
  if (isSettled()) return Promise.resolve(true);
  return waiting.every((change) => underWay.has(change)) ? last : plan();
}

/** `unheard`: a file that is taken on without a word. */
async function read(unheard?: string): Promise<void> {
  await whileReading(async () => {
    const found = await disk.read();
    const own = new Set(waiting.map(([name]) => name));
    ({ unwritten, number: numberRead } = found);
    seen.add(numberRead);
    number = Math.max(number, numberRead);
    if (unheard !== undefined) hold(unheard, found.files.get(unheard) ?? null);
    const changes = [...new Set([...files.keys(), ...found.files.keys()])]
      .toSorted()
      .map((name): Change => [name, found.files.get(name) ?? null])
      .filter(([name, text]) => !own.has(name) && text !== shelved(name));
    return { changes, number: null };
  });
}

/**
 * `listener` hears each change that another tab made, when it is here. `overtaken` is called when one wrote the diary's
 * file just before this tab could: it is to be followed, and then written anew.
 */
export async function openShelf(listener: Hears, overtaken: () => unknown): Promise<void> {
  hears = listener;
  followsOvertaker = overtaken;
  if (typeof BroadcastChannel !== 'undefined') others = new BroadcastChannel('jovimar-files');
  others?.addEventListener('message', ({ data }: MessageEvent<News>) => follow(data));
  addEventListener('pagehide', () => {
    closing = true;
    if (!isSettled()) tell(waiting, leads() ? number : null);
  });
  opening = (async () => {
    disk = await openDisk();
    await read();
  })();
  await opening;
  void plan();
}

/** Completes when this tab has all that the others wrote, also one that was killed before it could tell. */
export async function caughtUp(): Promise<void> {
  await opening
    ?.then(reopened)
    .then(() => read())
    .catch((error: unknown) => console.warn('database', error));
}

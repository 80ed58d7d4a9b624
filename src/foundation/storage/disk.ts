/** What the diary's files are written to in a browser: its database, or, where it has none, its small storage. */
import { inSafari } from '../safari';
import { betterCopy, copyNumber, isJsonObject, keepCopy } from './copy';
import { answerOf, type Change, isClosed, openDatabase, patiently, readAll, tableOf, writeAll } from './database';
import {
  allKeys,
  deleteKey,
  DIARY,
  isDiaryFile,
  isNote,
  isSmall,
  keyOf,
  markDiaryAsCopy,
  nameOf,
  readKey,
  writeKey,
} from './keys';

type Keyed = readonly (readonly [key: string, text: string | null])[];

export interface Found {
  files: Map<string, string>;
  /** Of the last write. */
  number: number;
  /** Files that were found elsewhere and aren't written yet. */
  unwritten: string[];
  /** It held a diary and is new now: a browser throws a damaged database away. What a tab still has was never deleted. */
  emptied?: boolean;
}

export interface Disk {
  read(): Promise<Found>;
  /** One of the files. Missing where all that is stored is small. */
  readOne?(name: string): Promise<string | null>;
  /**
   * All of the changes or none. Those of files have a number; where `follows` is given, it says whether the number of
   * the last write is known to this tab, and else the write fails as overtaken.
   */
  write(changes: readonly Change[], number: number | null, follows?: (last: number) => boolean): Promise<void>;
  /**
   * Keeps the open diary beside the database, which lacks nothing after the write of this number. Missing where there is no
   * second place.
   */
  keepCopy?(text: string, number: number): void;
  /**
   * Keeps new notes of a page that closes beside the database, which drops whatever it is still busy with then. They are read
   * as if they stood there, until they do or a file has taken them in. Missing where there is no second place.
   */
  keepNotes?(notes: readonly Change[]): void;
  /** True when it had been closed and is open again. It may have been emptied then. */
  reopen(): Promise<boolean>;
}

const NAME = 'jovimar-diary';
const NUMBER = 'number';
/**
 * A browser that is emptying the database may refuse to open it meanwhile, or say nothing. Safari always answers, but a busy phone
 * that wakes up has to start what keeps the databases first.
 */
const REOPEN = { tries: 3, patienceMs: 1000, safariMs: 10_000 } as const;
/** An earlier app kept the files under local keys, and in the database a copy of them with the number of its change. */
const OLD = { texts: 'texts', change: 'change', changeKey: 'qz-change' } as const;

function filesOf(keyed: Keyed): Map<string, string> {
  const files = new Map<string, string>();
  for (const [key, text] of keyed) {
    const name = nameOf(key);
    if (name !== null && text !== null && isDiaryFile(name)) files.set(name, text);
  }
  return files;
}

function localFiles(): Map<string, string> {
  return filesOf(allKeys().map((key) => [key, readKey(key)]));
}

/** What goes makes room for what comes. */
function replaceKeys(changes: readonly Change[]): boolean {
  for (const [name] of changes) deleteKey(keyOf(name));
  return changes.every(([name, text]) => text === null || writeKey(keyOf(name), text));
}

export const smallStorage: Disk = {
  read: () => Promise.resolve({ files: localFiles(), number: 0, unwritten: [] }),
  write(changes) {
    const before = changes.map(([name]): Change => [name, readKey(keyOf(name))]);
    if (replaceKeys(changes)) return Promise.resolve();
    replaceKeys(before);
    return Promise.reject(new Error('The local storage refuses'));
  },
  reopen: () => Promise.resolve(false),
};

function oldFiles(held: ReadonlyMap<string, unknown>): Map<string, string> {
  const [local, copy] = [localFiles(), filesOf((held.get(OLD.texts) ?? []) as Keyed)];
  if (Number(readKey(OLD.changeKey)) < Number(held.get(OLD.change))) return copy;
  const copied = copy.get(DIARY);
  if (isJsonObject(copied) && !isJsonObject(local.get(DIARY))) local.set(DIARY, copied);
  return local;
}

/** Notes are dropped once they are written: a page that closed may have left them. */
function dropOldKeys(): void {
  for (const name of localFiles().keys()) if (name !== DIARY && !isNote(name)) deleteKey(keyOf(name));
  deleteKey(OLD.changeKey);
}

function keepNotes(notes: readonly Change[]): void {
  for (const [name, text] of notes) if (text !== null) writeKey(keyOf(name), text);
}

function dropKeptNotes(names: readonly string[]): void {
  for (const name of names) if (isNote(name)) deleteKey(keyOf(name));
}

function keptNotes(): Keyed {
  return allKeys()
    .filter(isNote)
    .map((key) => [key, readKey(key)]);
}

function database(first: IDBDatabase, outdated: () => unknown): Disk {
  let opened = first;
  /** The files have left the old keys. */
  let moved = false;

  function settleIn(): void {
    if (!moved) dropOldKeys();
    moved = true;
    markDiaryAsCopy();
  }

  async function read(): Promise<Found> {
    const held = await readAll(opened);
    const number = Number(held.get(NUMBER) ?? 0);
    const files = new Map([...held].filter(([name]) => isDiaryFile(name)) as [string, string][]);
    if (number === 0) {
      const old = oldFiles(held);
      return { files: new Map([...files, ...old]), number, unwritten: [...old.keys()], emptied: copyNumber() > 0 };
    }
    settleIn();
    dropKeptNotes([...files.keys()]);
    const beside = filesOf(keptNotes());
    const copy = betterCopy(files.get(DIARY), number);
    if (copy !== null) beside.set(DIARY, copy);
    return { files: new Map([...files, ...beside]), number, unwritten: [...beside.keys()] };
  }

  async function openAgain(): Promise<void> {
    opened = await openDatabase(NAME, outdated);
  }

  async function reopen(): Promise<boolean> {
    if (!isClosed(opened)) return false;
    const patienceMs = inSafari() ? REOPEN.safariMs : REOPEN.patienceMs;
    for (let i = 0; i < REOPEN.tries && isClosed(opened); i++) await patiently(openAgain(), patienceMs);
    return !isClosed(opened);
  }

  const readOne = async (name: string): Promise<string | null> =>
    (await answerOf<string | undefined>(tableOf(opened).get(name))) ?? null;

  async function writeFiles(
    changes: readonly Change[],
    number: number,
    follows?: (last: number) => boolean,
  ): Promise<void> {
    const condition = follows && { name: NUMBER, holds: (last: unknown) => follows(Number(last ?? 0)) };
    const diary = changes.find(([name]) => name === DIARY);
    // While portfolios change places, the copy of one of them mustn't be ahead of the others.
    // Until the files have moved, its key holds the diary itself.
    const ahead = moved && !condition && changes.every(([name]) => name === DIARY || isSmall(name));
    const old = moved ? [] : [OLD.texts, OLD.change].map((name): Change => [name, null]);
    const committed = writeAll(opened, [...changes, ...old, [NUMBER, String(number)]], condition);
    if (diary && ahead) keepCopy(diary[1], number);
    await committed;
    settleIn();
    if (diary && !ahead && number > copyNumber()) keepCopy(diary[1], number);
  }

  async function write(
    changes: readonly Change[],
    number: number | null,
    follows?: (last: number) => boolean,
  ): Promise<void> {
    await (number === null ? writeAll(opened, changes) : writeFiles(changes, number, follows));
    dropKeptNotes(changes.map(([name]) => name));
  }

  return {
    read,
    readOne,
    write,
    keepCopy: (text, number) => void (moved && keepCopy(text, number)),
    keepNotes,
    reopen,
  };
}

/**
 * Fails when the files are in a database that doesn't open: a new diary in their place would hide them. `outdated`: a
 * newer app waits for this page to close.
 */
export async function openDisk(outdated: () => unknown): Promise<Disk> {
  try {
    return database(await openDatabase(NAME, outdated), outdated);
  } catch (error) {
    if (copyNumber() > 0) throw error;
    return smallStorage;
  }
}

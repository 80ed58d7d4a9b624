/** What the diary's files are written to in a browser: its database, or, where it has none, its small storage. */
import { isSafari } from '../is-safari';
import { recoverLocalCopy, getLocalCopyWriteNumber, isJsonObject, saveLocalCopy } from './local-copy';
import {
  promisifyRequest,
  type RecordChange,
  isDatabaseClosed,
  openDatabase,
  waitForDatabase,
  readAllRecords,
  getObjectStore,
  writeInOneTransaction,
} from './database';
import {
  listLocalStorageKeys,
  deleteFromLocalStorage,
  DIARY_FILE,
  isDiaryFile,
  isChangeNote,
  isFrequentlyWritten,
  keyOf,
  markDiaryAsCopy,
  getRecordNameOfKey,
  readLocalStorage,
  writeLocalStorage,
} from './keys';

type Keyed = readonly (readonly [key: string, text: string | null])[];

export interface DiskContents {
  files: Map<string, string>;
  /** Of the last write. */
  number: number;
  /** Files that were found elsewhere and aren't written yet. */
  unwritten: string[];
  /** It held a diary and is new now: a browser throws a damaged database away. What a tab still has was never deleted. */
  emptied?: boolean;
}

export interface Disk {
  read(): Promise<DiskContents>;
  /** One of the files. Missing where all that is stored is small. */
  readOne?(name: string): Promise<string | null>;
  /**
   * All of the changes or none. Those of files have a number; where `follows` is given, it says whether the number of
   * the last write is known to this tab, and else the write fails as overtaken.
   */
  write(changes: readonly RecordChange[], number: number | null, follows?: (last: number) => boolean): Promise<void>;
  /**
   * Keeps the open diary beside the database, which lacks nothing after the write of this number. Missing where there is no
   * second place.
   */
  saveLocalCopy?(text: string, number: number): void;
  /**
   * Keeps new notes of a page that closes beside the database, which drops whatever it is still busy with then. They are read
   * as if they stood there, until they do or a file has taken them in. Missing where there is no second place.
   */
  savePendingNotes?(notes: readonly RecordChange[]): void;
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
    const name = getRecordNameOfKey(key);
    if (name !== null && text !== null && isDiaryFile(name)) files.set(name, text);
  }
  return files;
}

function localFiles(): Map<string, string> {
  return filesOf(listLocalStorageKeys().map((key) => [key, readLocalStorage(key)]));
}

/** What goes makes room for what comes. */
function replaceKeys(changes: readonly RecordChange[]): boolean {
  for (const [name] of changes) deleteFromLocalStorage(keyOf(name));
  return changes.every(([name, text]) => text === null || writeLocalStorage(keyOf(name), text));
}

export const localStorageDisk: Disk = {
  read: () => Promise.resolve({ files: localFiles(), number: 0, unwritten: [] }),
  write(changes) {
    const before = changes.map(([name]): RecordChange => [name, readLocalStorage(keyOf(name))]);
    if (replaceKeys(changes)) return Promise.resolve();
    replaceKeys(before);
    return Promise.reject(new Error('The local storage refuses'));
  },
  reopen: () => Promise.resolve(false),
};

function oldFiles(held: ReadonlyMap<string, unknown>): Map<string, string> {
  const [local, copy] = [localFiles(), filesOf((held.get(OLD.texts) ?? []) as Keyed)];
  if (Number(readLocalStorage(OLD.changeKey)) < Number(held.get(OLD.change))) return copy;
  const copied = copy.get(DIARY_FILE);
  if (isJsonObject(copied) && !isJsonObject(local.get(DIARY_FILE))) local.set(DIARY_FILE, copied);
  return local;
}

/** Notes are dropped once they are written: a page that closed may have left them. */
function dropOldKeys(): void {
  for (const name of localFiles().keys())
    if (name !== DIARY_FILE && !isChangeNote(name)) deleteFromLocalStorage(keyOf(name));
  deleteFromLocalStorage(OLD.changeKey);
}

function keepNotes(notes: readonly RecordChange[]): void {
  for (const [name, text] of notes) if (text !== null) writeLocalStorage(keyOf(name), text);
}

function dropKeptNotes(names: readonly string[]): void {
  for (const name of names) if (isChangeNote(name)) deleteFromLocalStorage(keyOf(name));
}

function keptNotes(): Keyed {
  return listLocalStorageKeys()
    .filter(isChangeNote)
    .map((key) => [key, readLocalStorage(key)]);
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

  async function read(): Promise<DiskContents> {
    const held = await readAllRecords(opened);
    const number = Number(held.get(NUMBER) ?? 0);
    const files = new Map([...held].filter(([name]) => isDiaryFile(name)) as [string, string][]);
    if (number === 0) {
      const old = oldFiles(held);
      return {
        files: new Map([...files, ...old]),
        number,
        unwritten: [...old.keys()],
        emptied: getLocalCopyWriteNumber() > 0,
      };
    }
    settleIn();
    dropKeptNotes([...files.keys()]);
    const beside = filesOf(keptNotes());
    const copy = recoverLocalCopy(files.get(DIARY_FILE), number);
    if (copy !== null) beside.set(DIARY_FILE, copy);
    return { files: new Map([...files, ...beside]), number, unwritten: [...beside.keys()] };
  }

  async function openAgain(): Promise<void> {
    opened = await openDatabase(NAME, outdated);
  }

  async function reopen(): Promise<boolean> {
    if (!isDatabaseClosed(opened)) return false;
    const patienceMs = isSafari() ? REOPEN.safariMs : REOPEN.patienceMs;
    for (let i = 0; i < REOPEN.tries && isDatabaseClosed(opened); i++) await waitForDatabase(openAgain(), patienceMs);
    return !isDatabaseClosed(opened);
  }

  const readOne = async (name: string): Promise<string | null> =>
    (await promisifyRequest<string | undefined>(getObjectStore(opened).get(name))) ?? null;

  async function writeFiles(
    changes: readonly RecordChange[],
    number: number,
    follows?: (last: number) => boolean,
  ): Promise<void> {
    const condition = follows && { name: NUMBER, holds: (last: unknown) => follows(Number(last ?? 0)) };
    const diary = changes.find(([name]) => name === DIARY_FILE);
    // While portfolios change places, the copy of one of them mustn't be ahead of the others.
    // Until the files have moved, its key holds the diary itself.
    const ahead = moved && !condition && changes.every(([name]) => name === DIARY_FILE || isFrequentlyWritten(name));
    const old = moved ? [] : [OLD.texts, OLD.change].map((name): RecordChange => [name, null]);
    const committed = writeInOneTransaction(opened, [...changes, ...old, [NUMBER, String(number)]], condition);
    if (diary && ahead) saveLocalCopy(diary[1], number);
    await committed;
    settleIn();
    if (diary && !ahead && number > getLocalCopyWriteNumber()) saveLocalCopy(diary[1], number);
  }

  async function write(
    changes: readonly RecordChange[],
    number: number | null,
    follows?: (last: number) => boolean,
  ): Promise<void> {
    await (number === null ? writeInOneTransaction(opened, changes) : writeFiles(changes, number, follows));
    dropKeptNotes(changes.map(([name]) => name));
  }

  return {
    read,
    readOne,
    write,
    saveLocalCopy: (text, number) => void (moved && saveLocalCopy(text, number)),
    savePendingNotes: keepNotes,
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
    if (getLocalCopyWriteNumber() > 0) throw error;
    return localStorageDisk;
  }
}

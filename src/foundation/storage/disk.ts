/** The storage of the diary's files in a browser: an IndexedDB database, or local storage where there is none. */
import { hasSafariEngine } from '../is-safari';
import {
  readLocalDiaryCopyIfNeeded,
  readLatestWriteNumberFromLocalStorage,
  isJsonObjectText,
  saveOrDeleteLocalDiaryCopy,
} from './local-copy';
import {
  promisifyRequest,
  type RecordChange,
  isDatabaseClosed,
  openDatabase,
  waitForDatabaseOrTimeout,
  readAllRecords,
  getObjectStore,
  writeInOneTransaction,
} from './database';
import {
  listLocalStorageKeys,
  deleteFromLocalStorage,
  DIARY_FILE,
  isPartOfDiaryStorage,
  isDiaryChangeNote,
  isFrequentlyWritten,
  getLocalStorageKey,
  allowDeletingDiaryFromLocalStorage,
  getRecordNameOfStorageKey,
  readLocalStorageWithoutFallback,
  writeLocalStorage,
} from './keys';

type KeyedTexts = readonly (readonly [key: string, text: string | null])[];

export interface DiskContents {
  files: Map<string, string>;
  /**
   * The number of the last write. It is 0 if the database contains no numbered write yet, and always 0 for local
   * storage.
   */
  number: number;
  /**
   * Files that were found in local storage or in the format of an earlier version, and still have to be written to the
   * database.
   */
  unwritten: string[];
  /**
   * Set if the database held a diary before and is now empty, for example because the browser has deleted a damaged
   * database. The files that a tab still has in memory are then written again.
   */
  emptied?: boolean;
}

export interface Disk {
  read(): Promise<DiskContents>;
  /** Reads a single file. This function is missing if the files are in local storage. */
  readFile?(name: string): Promise<string | null>;
  /**
   * Writes either all changes or none. `writeNumber` is null for writes that aren't numbered, such as those of change
   * notes. For a numbered write to the database, `isKnownWrite` receives the number of the last write on the disk. If
   * it returns false, nothing is written and the promise rejects with a `WriteConflictError`.
   */
  write(
    changes: readonly RecordChange[],
    writeNumber: number | null,
    isKnownWrite?: (last: number) => boolean,
  ): Promise<void>;
  /**
   * Stores a copy of the open diary in local storage. `writeNumber` is the number of the last write that the copy
   * contains. Missing where local storage is already the main storage.
   */
  saveLocalCopy?(text: string, writeNumber: number): void;
  /**
   * Stores new change notes in local storage when the page closes, because the database may drop writes that are still
   * under way. Later reads include these notes until the database has them or a file contains them. Missing where local
   * storage is already the main storage.
   */
  savePendingNotes?(notes: readonly RecordChange[]): void;
  /**
   * Opens the database again if the browser has closed it. Returns true if the database was closed and is open again.
   * It may be empty then, because the browser may have deleted its content.
   */
  reopen(): Promise<boolean>;
}

const DATABASE_NAME = 'jovimar-diary';
const WRITE_NUMBER_KEY = 'number';
/**
 * How often the app tries to reopen a closed database, and how long it waits each time. While the browser clears the
 * site's data, it may refuse to open the database or not respond. Safari always responds, but gets more time
 * (`safariMs`), because a busy phone may first have to restart the process that stores databases.
 */
const REOPEN_ATTEMPTS = { tries: 3, patienceMs: 1000, safariMs: 10_000 } as const;
/**
 * The keys of an earlier version of the app, which kept the files in local storage and a numbered copy of them in the
 * database.
 */
const EARLIER_KEYS = { texts: 'texts', change: 'change', changeKey: 'qz-change' } as const;

function selectDiaryFiles(keyed: KeyedTexts): Map<string, string> {
  const files = new Map<string, string>();
  for (const [key, text] of keyed) {
    const name = getRecordNameOfStorageKey(key);
    if (name !== null && text !== null && isPartOfDiaryStorage(name)) files.set(name, text);
  }
  return files;
}

function readLocalFiles(): Map<string, string> {
  return selectDiaryFiles(listLocalStorageKeys().map((key) => [key, readLocalStorageWithoutFallback(key)]));
}

/**
 * Replaces the texts of these records in local storage; null deletes a text. The old texts of all these records are
 * deleted first, to make room for the new ones. Returns false if the storage refuses a new text. The caller must then
 * restore the old texts.
 */
function replaceLocalTexts(changes: readonly RecordChange[]): boolean {
  for (const [name] of changes) deleteFromLocalStorage(getLocalStorageKey(name));
  return changes.every(([name, text]) => text === null || writeLocalStorage(getLocalStorageKey(name), text));
}

export const localStorageDisk: Disk = {
  read: () => Promise.resolve({ files: readLocalFiles(), number: 0, unwritten: [] }),
  write(changes) {
    const before = changes.map(([name]): RecordChange => [
      name,
      readLocalStorageWithoutFallback(getLocalStorageKey(name)),
    ]);
    if (replaceLocalTexts(changes)) return Promise.resolve();
    replaceLocalTexts(before);
    return Promise.reject(new Error('The local storage refuses'));
  },
  reopen: () => Promise.resolve(false),
};

function readFilesOfEarlierVersion(records: ReadonlyMap<string, unknown>): Map<string, string> {
  const [local, copy] = [readLocalFiles(), selectDiaryFiles((records.get(EARLIER_KEYS.texts) ?? []) as KeyedTexts)];
  if (Number(readLocalStorageWithoutFallback(EARLIER_KEYS.changeKey)) < Number(records.get(EARLIER_KEYS.change)))
    return copy;
  const copied = copy.get(DIARY_FILE);
  if (isJsonObjectText(copied) && !isJsonObjectText(local.get(DIARY_FILE))) local.set(DIARY_FILE, copied);
  return local;
}

/**
 * Deletes files that an earlier version of the app kept in local storage. The diary stays there as a copy. Change
 * notes, which are the entries of the diary's write-ahead log, stay too: a page that was closing may not have had the
 * time to write them to the database.
 */
function deleteEarlierKeys(): void {
  for (const name of readLocalFiles().keys())
    if (name !== DIARY_FILE && !isDiaryChangeNote(name)) deleteFromLocalStorage(getLocalStorageKey(name));
  deleteFromLocalStorage(EARLIER_KEYS.changeKey);
}

function saveNotesLocally(notes: readonly RecordChange[]): void {
  for (const [name, text] of notes) if (text !== null) writeLocalStorage(getLocalStorageKey(name), text);
}

function deleteLocalNotes(names: readonly string[]): void {
  for (const name of names) if (isDiaryChangeNote(name)) deleteFromLocalStorage(getLocalStorageKey(name));
}

function readLocalNotes(): KeyedTexts {
  return listLocalStorageKeys()
    .filter(isDiaryChangeNote)
    .map((key) => [key, readLocalStorageWithoutFallback(key)]);
}

function createDatabaseDisk(first: IDBDatabase, onNewerAppVersion: () => unknown): Disk {
  let connection = first;
  /** Whether the files that an earlier version of the app kept in local storage have been moved to the database. */
  let areFilesMoved = false;

  function finishMove(): void {
    if (!areFilesMoved) deleteEarlierKeys();
    areFilesMoved = true;
    allowDeletingDiaryFromLocalStorage();
  }

  async function read(): Promise<DiskContents> {
    const records = await readAllRecords(connection);
    const writeNumber = Number(records.get(WRITE_NUMBER_KEY) ?? 0);
    const files = new Map([...records].filter(([name]) => isPartOfDiaryStorage(name)) as [string, string][]);
    if (writeNumber === 0) {
      const old = readFilesOfEarlierVersion(records);
      return {
        files: new Map([...files, ...old]),
        number: writeNumber,
        unwritten: [...old.keys()],
        emptied: readLatestWriteNumberFromLocalStorage() > 0,
      };
    }
    finishMove();
    deleteLocalNotes([...files.keys()]);
    const localCopies = selectDiaryFiles(readLocalNotes());
    const copy = readLocalDiaryCopyIfNeeded(files.get(DIARY_FILE), writeNumber);
    if (copy !== null) localCopies.set(DIARY_FILE, copy);
    return { files: new Map([...files, ...localCopies]), number: writeNumber, unwritten: [...localCopies.keys()] };
  }

  async function reopenDatabase(): Promise<void> {
    connection = await openDatabase(DATABASE_NAME, onNewerAppVersion);
  }

  async function reopen(): Promise<boolean> {
    if (!isDatabaseClosed(connection)) return false;
    const timeoutMs = hasSafariEngine() ? REOPEN_ATTEMPTS.safariMs : REOPEN_ATTEMPTS.patienceMs;
    for (let i = 0; i < REOPEN_ATTEMPTS.tries && isDatabaseClosed(connection); i++)
      await waitForDatabaseOrTimeout(reopenDatabase(), timeoutMs);
    return !isDatabaseClosed(connection);
  }

  const readOne = async (name: string): Promise<string | null> =>
    (await promisifyRequest<string | undefined>(getObjectStore(connection).get(name))) ?? null;

  async function writeFiles(
    changes: readonly RecordChange[],
    writeNumber: number,
    isKnownWrite?: (last: number) => boolean,
  ): Promise<void> {
    const condition = isKnownWrite && {
      name: WRITE_NUMBER_KEY,
      holds: (last: unknown) => isKnownWrite(Number(last ?? 0)),
    };
    const diary = changes.find(([name]) => name === DIARY_FILE);
    // The local copy of the diary may be saved before the commit only if nothing except change notes and market data is
    // written with the diary. During a switch of portfolios the copy could otherwise be newer than the other files.
    // Before the files have been moved, the copy's key holds the diary itself.
    const mayCopyBeforeCommit =
      areFilesMoved && !condition && changes.every(([name]) => name === DIARY_FILE || isFrequentlyWritten(name));
    const old = areFilesMoved
      ? []
      : [EARLIER_KEYS.texts, EARLIER_KEYS.change].map((name): RecordChange => [name, null]);
    const committed = writeInOneTransaction(
      connection,
      [...changes, ...old, [WRITE_NUMBER_KEY, String(writeNumber)]],
      condition,
    );
    if (diary && mayCopyBeforeCommit) saveOrDeleteLocalDiaryCopy(diary[1], writeNumber);
    await committed;
    finishMove();
    if (diary && !mayCopyBeforeCommit && writeNumber > readLatestWriteNumberFromLocalStorage())
      saveOrDeleteLocalDiaryCopy(diary[1], writeNumber);
  }

  async function write(
    changes: readonly RecordChange[],
    writeNumber: number | null,
    isKnownWrite?: (last: number) => boolean,
  ): Promise<void> {
    await (writeNumber === null
      ? writeInOneTransaction(connection, changes)
      : writeFiles(changes, writeNumber, isKnownWrite));
    deleteLocalNotes(changes.map(([name]) => name));
  }

  return {
    read,
    readFile: readOne,
    write,
    saveLocalCopy: (text, writeNumber) => void (areFilesMoved && saveOrDeleteLocalDiaryCopy(text, writeNumber)),
    savePendingNotes: saveNotesLocally,
    reopen,
  };
}

/**
 * Opens the storage of the diary's files. Throws when they are in a database that can't be opened, because a new, empty
 * diary would hide them. `onNewerAppVersion` is called when a newer version of the app waits for this page to close.
 */
export async function openDiaryStorage(onNewerAppVersion: () => unknown): Promise<Disk> {
  try {
    return createDatabaseDisk(await openDatabase(DATABASE_NAME, onNewerAppVersion), onNewerAppVersion);
  } catch (error) {
    if (readLatestWriteNumberFromLocalStorage() > 0) throw error;
    return localStorageDisk;
  }
}

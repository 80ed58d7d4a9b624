/**
 * The module `store`: stores the diary and the app's other data on this device, and opens and saves files for the user.
 */
import { native } from './native';
import { emit } from './bus';
import { QZ } from './qz';
import { confirmBeforeUnload } from './reload';
import {
  loadRecordText,
  deleteRecord,
  deleteRecordToFreeSpace,
  loadRecord,
  listPortfolioFileNamesInBrowser,
  saveRecord,
  saveRecordText,
} from './storage/aux-records';
import {
  listBigRecordNames,
  deleteBigRecord,
  deleteAllBigRecords,
  loadBigRecord,
  saveBigRecord,
} from './storage/big-records';
import { watchRecordChangesInOtherTabs } from './storage/browser-tabs';
import { preloadCacheRecords } from './storage/caches';
import { canCopyImage, copyImage, openFiles, saveFile, saveImage, saveImageAs } from './storage/file-dialogs';
import { tabStorage } from './storage/tab-storage';
import { isLeaderTab } from './storage/leader-tab';
import { requestPersistentStorage } from './storage/persistence';
import { getDiaryForStorage } from './storage/diary-port';
import { isEncryptedRecord } from './storage/encrypted-records';

const { saves } = tabStorage;

let opening: Promise<unknown> | null = null;

function openBrowser(): Promise<unknown> {
  watchRecordChangesInOtherTabs((name) => getDiaryForStorage().get() && emit('aux:changed', name));
  confirmBeforeUnload(() => saves.hasFailedSaves());
  return Promise.all([preloadCacheRecords(), tabStorage.open()]);
}

/** Opens the storage. Must be awaited before anything is read from it. */
async function open(): Promise<void> {
  await (opening ??= native.available ? tabStorage.open() : openBrowser());
}

export const store = {
  open,
  /**
   * Whether this tab is the leader, which is the only tab of the browser that writes the diary's files. Background work
   * should run in the leader only.
   */
  leads: isLeaderTab,
  load: () => tabStorage.load(),
  save: (delayMs?: number, quiet?: boolean) => saves.save(delayMs, quiet),
  /**
   * Saves all changes of the open diary now. The leader tab writes the whole file, any other tab only change notes.
   * Returns false if that fails. In a browser, true only means that the write has begun; `written` waits for its end.
   */
  saveNow: () => saves.saveNow(),
  /**
   * Saves all new changes. Must be called when the app is hidden, because the page may be closed at any time after
   * that.
   */
  leave: () => saves.saveOnPageHide(),
  /**
   * Writes pending changes now instead of after the usual delay. Returns false if that fails. In a browser, true only
   * means that the write has begun; `written` waits for its end.
   */
  flush: () => saves.flush(),
  /** Writes pending changes now, like `flush`, but doesn't repeat an error message that the user has already seen. */
  tryFlush: () => saves.tryFlush(),
  /**
   * Writes pending changes and waits until the diary and all portfolios are on the disk. Returns false if that failed;
   * the user has then seen an error.
   */
  written() {
    requestPersistentStorage();
    return saves.flushToDisk();
  },
  /**
   * Runs a task that changes several portfolios, and returns its result. In a browser, the disk then gets either all of
   * its changes or none, even if the page closes meanwhile.
   */
  changeTogether: <Result>(task: () => Result): Result => tabStorage.browserFiles.changeTogether(task),
  /** Saves the current diary and returns whether it is on the disk. */
  isKept: () => saves.isSavedToDisk(),
  /** The time in milliseconds at which the diary's file was last written; null if there is no readable file. */
  savedAt: () => tabStorage.savedAt(),
  /**
   * Saves a copy of the damaged diary file before it is overwritten, and tells the user. `partly` means that the diary
   * could be opened without the damaged records.
   */
  keepDamaged: (partly?: boolean) => tabStorage.backUpDamagedFile(partly),
  /**
   * Saves a copy of a closed portfolio's file before the portfolio is opened without its damaged records. Returns false
   * if the copy couldn't be saved.
   */
  putAuxAside: (name: string) => tabStorage.backUpDamagedPortfolio(name),
  /**
   * Deletes the open diary and everything stored with `saveBig`. In a browser, the closed portfolios are deleted, too.
   * Returns whether everything is gone.
   */
  async clear() {
    const gone = await Promise.all([tabStorage.clear(), deleteAllBigRecords()]);
    return gone.every(Boolean);
  },
  /**
   * Reads an auxiliary record: a JSON value that is stored under a name beside the open diary. Returns null if the
   * record is missing or unreadable.
   */
  loadAux: loadRecord,
  /** Returns the auxiliary record of this name as JSON text; null if there is none. */
  auxText: loadRecordText,
  saveAux: saveRecord,
  saveAuxText: saveRecordText,
  clearAux: deleteRecord,
  /** Deletes an auxiliary record even when the disk is full and refuses other changes. */
  discardAux: deleteRecordToFreeSpace,
  /**
   * Returns the names of the records that contain the closed portfolios and the list of portfolios. The result is empty
   * in a native host, which can't list its files.
   */
  portfolioFiles: listPortfolioFileNamesInBrowser,
  saveBig: saveBigRecord,
  loadBig: loadBigRecord,
  clearBig: deleteBigRecord,
  /**
   * Lists the names of the records that were stored with `saveBig`. If a prefix is given, only names that begin with it
   * are returned.
   */
  bigNames: listBigRecordNames,
  /** Whether the native host encrypts the record of this name. */
  sealed: isEncryptedRecord,
  saveFile,
  saveImage,
  saveImageAs,
  canCopyImage,
  copyImage,
  openFiles,
};

QZ.store = store;

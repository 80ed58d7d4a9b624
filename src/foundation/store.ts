/** The device's storage: the open diary, the records beside it, and files handed to the person. */
import { native } from './native';
import { QZ } from './qz';
import { confirmBeforeUnload } from './reload';
import { auxText, clearAux, discardAux, loadAux, portfolioFiles, saveAux, saveAuxText } from './storage/aux-records';
import { bigNames, clearBig, deleteAllBigRecords, loadBig, saveBig } from './storage/big-records';
import { watchOtherTabs } from './storage/browser-tabs';
import { openCaches } from './storage/caches';
import { canCopyImage, copyImage, openFiles, saveFile, saveImage, saveImageAs } from './storage/file-dialogs';
import { tabStorage } from './storage/tab-storage';
import { isLeaderTab } from './storage/leader-tab';
import { requestPersistentStorage } from './storage/persistence';
import { diary } from './storage/diary-port';
import { isEncryptedRecord } from './storage/encrypted-records';

const { saves } = tabStorage;

let opening: Promise<unknown> | null = null;

function openBrowser(): Promise<unknown> {
  watchOtherTabs((name) => diary().get() && QZ.emit('aux:changed', name));
  confirmBeforeUnload(() => saves.hasFailedSaves());
  return Promise.all([openCaches(), tabStorage.open()]);
}

/** To be awaited before anything is read: the browser's storage is ready, or a host has given the diary's file. */
async function open(): Promise<void> {
  await (opening ??= native.available ? tabStorage.open() : openBrowser());
}

export const store = {
  open,
  /** Whether this tab of the browser writes the diary. Background work needs doing in that one only. */
  leads: isLeaderTab,
  load: () => tabStorage.load(),
  save: (delayMs?: number, quiet?: boolean) => saves.save(delayMs, quiet),
  saveNow: () => saves.saveNow(),
  /** The app leaves the screen: whatever happens to the page now, all that is new is written. */
  leave: () => saves.saveOnPageHide(),
  flush: () => saves.flush(),
  tryFlush: () => saves.tryFlush(),
  /** Answers when the diary and the other portfolios would outlive a kill; false, and told, when they couldn't be written. */
  written() {
    requestPersistentStorage();
    return saves.flushToDisk();
  },
  isKept: () => saves.isSavedToDisk(),
  savedAt: () => tabStorage.savedAt(),
  keepDamaged: (partly?: boolean) => tabStorage.backUpDamagedFile(partly),
  putAuxAside: (name: string) => tabStorage.backUpDamagedPortfolio(name),
  /** Deletes every diary, with all that was kept of it, and answers whether it is really gone. */
  async clear() {
    const gone = await Promise.all([tabStorage.clear(), deleteAllBigRecords()]);
    return gone.every(Boolean);
  },
  loadAux,
  auxText,
  saveAux,
  saveAuxText,
  clearAux,
  discardAux,
  portfolioFiles,
  saveBig,
  loadBig,
  clearBig,
  bigNames,
  sealed: isEncryptedRecord,
  saveFile,
  saveImage,
  saveImageAs,
  canCopyImage,
  copyImage,
  openFiles,
};

QZ.store = store;

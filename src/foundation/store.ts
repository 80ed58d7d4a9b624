/** The device's storage: the open diary, the records beside it, and files handed to the person. */
import { native } from './native';
import { QZ } from './qz';
import { askBeforeLeaving } from './reload';
import { auxText, clearAux, discardAux, loadAux, portfolioFiles, saveAux, saveAuxText } from './storage/aux-records';
import { bigNames, clearBig, dropAllBig, loadBig, saveBig } from './storage/big';
import { followOthers } from './storage/browser-tabs';
import { openCaches } from './storage/caches';
import { canCopyImage, copyImage, openFiles, saveFile, saveImage, saveImageAs } from './storage/files';
import { tabStorage } from './storage/tab-storage';
import { isLeaderTab } from './storage/leader-tab';
import { askToPersist } from './storage/persistence';
import { diary } from './storage/ports';
import { isSealed } from './storage/sealed';

const { saves } = tabStorage;

let opening: Promise<unknown> | null = null;

function openBrowser(): Promise<unknown> {
  followOthers((name) => diary().get() && QZ.emit('aux:changed', name));
  askBeforeLeaving(() => saves.areRefused());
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
  leave: () => saves.leave(),
  flush: () => saves.flush(),
  tryFlush: () => saves.tryFlush(),
  /** Answers when the diary and the other portfolios would outlive a kill; false, and told, when they couldn't be written. */
  written() {
    askToPersist();
    return saves.written();
  },
  isKept: () => saves.isKept(),
  savedAt: () => tabStorage.savedAt(),
  keepDamaged: (partly?: boolean) => tabStorage.keepDamaged(partly),
  putAuxAside: (name: string) => tabStorage.putAside(name),
  /** Deletes every diary, with all that was kept of it, and answers whether it is really gone. */
  async clear() {
    const gone = await Promise.all([tabStorage.clear(), dropAllBig()]);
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
  sealed: isSealed,
  saveFile,
  saveImage,
  saveImageAs,
  canCopyImage,
  copyImage,
  openFiles,
};

QZ.store = store;

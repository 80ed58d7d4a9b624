/** The device's storage: the open diary, the records beside it, and files handed to the person. */
import { native } from './native';
import { QZ } from './qz';
import { auxText, clearAux, discardAux, loadAux, portfolioFiles, saveAux, saveAuxText } from './storage/aux-records';
import { bigNames, clearBig, loadBig, saveBig } from './storage/big';
import { openCaches } from './storage/caches';
import { putAuxAside } from './storage/damaged';
import { clear, flush, isKept, keepDamaged, load, save, savedAt, saveNow, tryFlush, written } from './storage/diary';
import { readMain } from './storage/first-read';
import { leads } from './storage/lead';
import { knowDays } from './storage/notes';
import { isSealed } from './storage/sealed';
import { openShelf } from './storage/shelf';
import { onFile, openTabs, taken } from './storage/tabs';
import { canCopyImage, copyImage, openFiles, saveFile, saveImage, saveImageAs } from './storage/files';

let opening: Promise<void> | null = null;

async function openBrowser(): Promise<void> {
  await Promise.all([openCaches(), openTabs().then(() => openShelf(onFile, taken))]);
}

/** To be awaited before anything is read: the browser's storage is ready, or a host has given the diary's file. */
function open(): Promise<void> {
  return (opening ??= native.available ? readMain() : openBrowser());
}

export const store = {
  open,
  /** Whether this tab of the browser writes the diary. Background work needs doing in that one only. */
  leads,
  load,
  /** To be called before closed days of the open diary are changed in place. */
  knowDays,
  save,
  saveNow,
  flush,
  tryFlush,
  written,
  isKept,
  savedAt,
  keepDamaged,
  putAuxAside,
  clear,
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

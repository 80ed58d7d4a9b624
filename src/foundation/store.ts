/** The device's storage: the open diary, the records beside it, and files handed to the person. */
import { native } from './native';
import { QZ } from './qz';
import { clearAux, loadAux, saveAux } from './storage/aux-records';
import { clear, flush, load, save, saveNow, written } from './storage/diary';
import { openCaches } from './storage/caches';
import { openCopy } from './storage/copy';
import { leads } from './storage/lead';
import { isSealed } from './storage/sealed';
import { openTabs } from './storage/tabs';
import { canCopyImage, copyImage, openFiles, saveFile, saveImage, saveImageAs } from './storage/files';

let opening: Promise<void> | null = null;

async function openBrowser(): Promise<void> {
  await Promise.all([openCaches(), openTabs()]);
  await openCopy();
}

/** To be awaited before anything is read: gets the browser's storage ready. A host's files always are. */
async function open(): Promise<void> {
  if (!native.available) await (opening ??= openBrowser());
}

export const store = {
  open,
  /** Whether this tab of the browser writes the diary. Background work needs doing in that one only. */
  leads,
  load,
  save,
  saveNow,
  flush,
  written,
  clear,
  loadAux,
  saveAux,
  clearAux,
  sealed: isSealed,
  saveFile,
  saveImage,
  saveImageAs,
  canCopyImage,
  copyImage,
  openFiles,
};

QZ.store = store;

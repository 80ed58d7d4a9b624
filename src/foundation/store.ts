/** The device's storage: the open diary, the records beside it, and files handed to the person. */
import { QZ } from './qz';
import { clearAux, loadAux, saveAux } from './storage-aux';
import { clear, flush, load, save, saveNow } from './storage-diary';
import { isSealed } from './storage-sealed';
import { canCopyImage, copyImage, openFiles, saveFile, saveImage, saveImageAs } from './store-files';

/** To be awaited once, before anything is read: gets the storage ready. */
async function open(): Promise<void> {}

export const store = {
  open, load, save, saveNow, flush, clear,
  loadAux, saveAux, clearAux, sealed: isSealed,
  saveFile, saveImage, saveImageAs, canCopyImage, copyImage, openFiles,
};

QZ.store = store;

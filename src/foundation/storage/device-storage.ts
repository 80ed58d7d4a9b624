/** Where texts are kept on this device: the host's private files, or one of the browser's storages. */
import { native } from '../native';
import { deleteCache, isCacheRecord, readCache, writeCache } from './caches';
import { tabStorage } from './tab-storage';
import { hostFiles } from './host-files';
import { deleteFromLocalStorage, isDiaryFile, keyOf, readLocalStorage, writeLocalStorage } from './keys';

function inBrowser(name: string): string | null {
  if (isDiaryFile(name)) return tabStorage.browserFiles.read(name);
  return isCacheRecord(name) ? readCache(name) : readLocalStorage(keyOf(name));
}

/** Null when there is none, when it is empty, and when the storage refuses. */
export function readText(name: string): string | null {
  return (native.available ? hostFiles.read(name) : inBrowser(name)) || null;
}

/** The text is replaced as a whole or stays as it was. Whether a browser took a file of the diary is known later. */
export function writeText(name: string, text: string): boolean {
  if (native.available) return hostFiles.write(name, text);
  if (isDiaryFile(name)) return tabStorage.browserFiles.write(name, text);
  if (!isCacheRecord(name)) return writeLocalStorage(keyOf(name), text);
  writeCache(name, text);
  return true;
}

export function deleteText(name: string): void {
  if (native.available) hostFiles.delete(name);
  else if (isDiaryFile(name)) tabStorage.browserFiles.delete(name);
  else if (isCacheRecord(name)) deleteCache(name);
  else deleteFromLocalStorage(keyOf(name));
}

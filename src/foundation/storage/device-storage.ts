/**
 * Reads and writes texts on this device: in the native host's private files, or in the browser storage that belongs to
 * the record.
 */
import { native } from '../native';
import { deleteCacheRecord, isCacheRecord, readCacheRecord, writeCacheRecord } from './caches';
import { tabStorage } from './tab-storage';
import { hostFiles } from './host-files';
import { deleteFromLocalStorage, isDiaryFile, getLocalStorageKey, readLocalStorage, writeLocalStorage } from './keys';

function readInBrowser(name: string): string | null {
  if (isDiaryFile(name)) return tabStorage.browserFiles.read(name);
  return isCacheRecord(name) ? readCacheRecord(name) : readLocalStorage(getLocalStorageKey(name));
}

/** Returns null for a missing or empty text, and when the storage can't be read. */
export function readStoredText(name: string): string | null {
  return (native.available ? hostFiles.read(name) : readInBrowser(name)) || null;
}

/**
 * Replaces the whole text or leaves it unchanged. In a browser, true for a file of the diary only means that the write
 * has begun.
 */
export function writeStoredText(name: string, text: string): boolean {
  if (native.available) return hostFiles.write(name, text);
  if (isDiaryFile(name)) return tabStorage.browserFiles.write(name, text);
  if (!isCacheRecord(name)) return writeLocalStorage(getLocalStorageKey(name), text);
  writeCacheRecord(name, text);
  return true;
}

export function deleteStoredText(name: string): void {
  if (native.available) hostFiles.delete(name);
  else if (isDiaryFile(name)) tabStorage.browserFiles.delete(name);
  else if (isCacheRecord(name)) deleteCacheRecord(name);
  else deleteFromLocalStorage(getLocalStorageKey(name));
}

/**
 * Reads and writes texts on this device. In a native host they are private files. In a browser, files of the diary,
 * cache records and all other records each have a storage of their own.
 */
import { native } from '../native';
import { deleteCacheRecord, isCacheRecord, readCacheRecord, writeCacheRecord } from './caches';
import { tabStorage } from './tab-storage';
import { hostFiles } from './host-files';
import {
  deleteFromLocalStorage,
  isPartOfDiaryStorage,
  getLocalStorageKey,
  readLocalStorageWithoutFallback,
  writeLocalStorage,
} from './keys';

function readInBrowser(recordName: string): string | null {
  if (isPartOfDiaryStorage(recordName)) return tabStorage.browserFiles.read(recordName);
  return isCacheRecord(recordName)
    ? readCacheRecord(recordName)
    : readLocalStorageWithoutFallback(getLocalStorageKey(recordName));
}

/** Returns null for a missing or empty text, and when the storage can't be read. */
export function readStoredText(recordName: string): string | null {
  return (native.available ? hostFiles.read(recordName) : readInBrowser(recordName)) || null;
}

/**
 * Replaces the whole text. If that fails, returns false and leaves the old text unchanged. In a browser, true for a
 * file of the diary or a cache record only means that the write has begun.
 */
export function writeStoredText(recordName: string, text: string): boolean {
  if (native.available) return hostFiles.write(recordName, text);
  if (isPartOfDiaryStorage(recordName)) return tabStorage.browserFiles.write(recordName, text);
  if (!isCacheRecord(recordName)) return writeLocalStorage(getLocalStorageKey(recordName), text);
  writeCacheRecord(recordName, text);
  return true;
}

export function deleteStoredText(recordName: string): void {
  if (native.available) hostFiles.delete(recordName);
  else if (isPartOfDiaryStorage(recordName)) tabStorage.browserFiles.delete(recordName);
  else if (isCacheRecord(recordName)) deleteCacheRecord(recordName);
  else deleteFromLocalStorage(getLocalStorageKey(recordName));
}

/** Where texts are kept on this device: the host's private files, or one of the browser's storages. */
import { native } from '../native';
import { deleteCache, isRemakeable, readCache, writeCache } from './caches';
import { deleteKey, isDiaryFile, keyOf, readKey, writeKey } from './keys';
import { shelve, shelved } from './shelf';

export function parsed<Value>(text: string | null): Value | null {
  try {
    return text === null ? null : (JSON.parse(text) as Value);
  } catch {
    return null;
  }
}

function inBrowser(name: string): string | null {
  if (isDiaryFile(name)) return shelved(name);
  return isRemakeable(name) ? readCache(name) : readKey(keyOf(name));
}

/** One failed read is no missing record: nobody may take a lock, a list or a diary for gone because of it. */
function inHost(name: string): unknown {
  const read = (): unknown => native.sync('readFile', `${name}.json`);
  return read() || (isRemakeable(name) ? null : read());
}

/** Null when there is none, when it is empty, and when the storage refuses. */
export function readText(name: string): string | null {
  const text = native.available ? inHost(name) : inBrowser(name);
  return typeof text === 'string' && text !== '' ? text : null;
}

/** The text is replaced as a whole or stays as it was. Whether a browser took a file of the diary is known later: `settled`. */
export function writeText(name: string, text: string): boolean {
  if (native.available) return Boolean(native.sync('writeFile', `${name}.json`, text));
  if (isDiaryFile(name)) shelve(name, text);
  else if (isRemakeable(name)) writeCache(name, text);
  else return writeKey(keyOf(name), text);
  return true;
}

export function deleteText(name: string): void {
  if (native.available) native.sync('deleteFile', `${name}.json`);
  else if (isDiaryFile(name)) shelve(name, null);
  else if (isRemakeable(name)) deleteCache(name);
  else deleteKey(keyOf(name));
}

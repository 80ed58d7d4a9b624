/** Where texts are kept on this device: the host's private files, or the browser's storage. */
import { native } from '../native';
import { deleteCache, isRemakeable, readCache, writeCache } from './caches';

/** The name of the open diary's text; every other record has a name of its own. */
export const DIARY = 'qz-diary';
export const DIARY_KEY = 'qz-diary-db';
export const AUX_KEY = 'qz-aux-';
/** Changes on their way from one tab to the others. */
export const NOTE_KEY = 'qz-note-';

function keyOf(name: string): string {
  return name === DIARY ? DIARY_KEY : AUX_KEY + name;
}

/** Local keys of which nothing is lost. Caches stand there when an older app or another way of storing left them. */
function makeRoom(): void {
  for (const key of Object.keys(localStorage)) {
    if (isRemakeable(key.startsWith(AUX_KEY) ? key.slice(AUX_KEY.length) : key)) localStorage.removeItem(key);
  }
}

/** The browser's small storage. A refused text is tried once more after the caches have made room. */
export function writeKey(key: string, text: string): boolean {
  try {
    localStorage.setItem(key, text);
    return true;
  } catch {
    // Full.
  }
  try {
    makeRoom();
    localStorage.setItem(key, text);
    return true;
  } catch (error) {
    console.warn(`the storage is full: ${key} wasn't written`, error);
    return false;
  }
}

export function readKey(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function deleteKey(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {
    // Nothing could be stored there either.
  }
}

/** Null when there is none, when it is empty, and when the storage refuses. */
export function readText(name: string): string | null {
  if (!native.available) return (isRemakeable(name) ? readCache(name) : readKey(keyOf(name))) || null;
  const text = native.sync('readFile', `${name}.json`);
  return typeof text === 'string' && text !== '' ? text : null;
}

/** The text is replaced as a whole or stays as it was. */
export function writeText(name: string, text: string): boolean {
  if (native.available) return Boolean(native.sync('writeFile', `${name}.json`, text));
  if (!isRemakeable(name)) return writeKey(keyOf(name), text);
  writeCache(name, text);
  return true;
}

export function deleteText(name: string): void {
  if (native.available) native.sync('deleteFile', `${name}.json`);
  else if (isRemakeable(name)) deleteCache(name);
  else deleteKey(keyOf(name));
}

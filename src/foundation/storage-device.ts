/** Where texts are kept on this device: the host's private files, or the browser's local storage. */
import { native } from './native';

/** The open diary, and every other record by its own name. */
export const DIARY = 'qz-diary';

function keyOf(name: string): string {
  return name === DIARY ? 'qz-diary-db' : `qz-aux-${name}`;
}

/** Null when there is none, when it is empty, and when the storage refuses. */
export function readText(name: string): string | null {
  if (native.available) {
    const text = native.sync('readFile', `${name}.json`);
    return typeof text === 'string' && text !== '' ? text : null;
  }
  try {
    return localStorage.getItem(keyOf(name)) || null;
  } catch {
    return null;
  }
}

/** The text is replaced as a whole or stays as it was. */
export function writeText(name: string, text: string): boolean {
  if (native.available) return Boolean(native.sync('writeFile', `${name}.json`, text));
  try {
    localStorage.setItem(keyOf(name), text);
    return true;
  } catch (error) {
    console.warn(`the storage refused ${name}: it is full`, error);
    return false;
  }
}

export function deleteText(name: string): void {
  if (native.available) {
    native.sync('deleteFile', `${name}.json`);
    return;
  }
  try {
    localStorage.removeItem(keyOf(name));
  } catch {
    // Nothing could be stored there either.
  }
}

/**
 * The private files of a native host. The host can't list its files, so the names of some of them, such as images and
 * backups, are stored in a list file.
 */
import { native } from '../native';
import { isCacheRecord } from './caches';
import { parseJson } from './parse-json';

const LIST_FILE = 'qz-big';

/**
 * Returns null for a missing, empty or unreadable file. Except for cached data, a failed attempt is repeated once: a
 * caller that gets null by mistake could overwrite an existing diary.
 */
function read(name: string): string | null {
  const once = (): unknown => native.sync('readFile', `${name}.json`);
  const text = once() || (isCacheRecord(name) ? null : once());
  return typeof text === 'string' && text !== '' ? text : null;
}

function write(name: string, text: string): boolean {
  return Boolean(native.sync('writeFile', `${name}.json`, text));
}

function remove(name: string): void {
  native.sync('deleteFile', `${name}.json`);
}

function readListedNames(): string[] {
  const names = parseJson<string[]>(read(LIST_FILE));
  return Array.isArray(names) ? names : [];
}

/**
 * Writes a file and adds its name to the list file, so that the file can be found later, for example to delete all
 * data.
 */
function writeListed(name: string, text: string): boolean {
  const names = readListedNames();
  return (names.includes(name) || write(LIST_FILE, JSON.stringify([...names, name]))) && write(name, text);
}

/**
 * Deletes these files and removes their names from the list file. Returns false if some of the files still exist; their
 * names then stay in the list file.
 */
function deleteListed(names: readonly string[]): boolean {
  names.forEach(remove);
  const remaining = names.filter((name) => read(name) !== null);
  const left = readListedNames().filter((name) => remaining.includes(name) || !names.includes(name));
  if (left.length > 0) write(LIST_FILE, JSON.stringify(left));
  else remove(LIST_FILE);
  return remaining.length === 0;
}

export const hostFiles = { read, write, delete: remove, listed: readListedNames, writeListed, deleteListed };

/**
 * The two records with the account's keys, which a native host stores encrypted. When encryption fails they are stored
 * as plain files. Only the copy that was written last is kept.
 */
import { native } from '../native';
import { deleteText, readText, writeText } from './device-storage';

const NAMES: readonly string[] = ['qz-account', 'qz-device'];
/** Records of which an unencrypted copy exists. */
const plain = new Set<string>();

export function isEncryptedRecord(name: string): boolean {
  return NAMES.includes(name) && native.has('secretRead');
}

function unsealed(name: string): string | null {
  const text = native.sync('secretRead', name);
  return typeof text === 'string' && text !== '' ? text : null;
}

/** Reads the encrypted record back and compares it: a wrong copy would be read in place of the plain one. */
function seal(name: string, text: string): boolean {
  return Boolean(native.sync('secretWrite', name, text)) && unsealed(name) === text;
}

function dropPlain(name: string): void {
  deleteText(name);
  plain.delete(name);
}

export function readEncryptedRecord(name: string): string | null {
  const sealed = unsealed(name);
  if (sealed !== null) return sealed;
  const text = readText(name);
  if (text === null) return null;
  plain.add(name);
  if (seal(name, text)) dropPlain(name);
  else native.sync('secretDelete', name);
  return text;
}

export function writeEncryptedRecord(name: string, text: string): boolean {
  if (native.sync('secretWrite', name, text)) {
    if (plain.has(name)) dropPlain(name);
    return true;
  }
  if (!writeText(name, text)) return false;
  plain.add(name);
  native.sync('secretDelete', name);
  return true;
}

export function deleteEncryptedRecord(name: string): void {
  native.sync('secretDelete', name);
  dropPlain(name);
}

/**
 * The two records with the account's keys, which a native host stores encrypted. When encryption fails they are stored
 * as plain files. Only the copy that was written last is kept.
 */
import { native } from '../native';
import { deleteStoredText, readStoredText, writeStoredText } from './device-storage';

const ENCRYPTED_NAMES: readonly string[] = ['qz-account', 'qz-device'];
/** Records of which an unencrypted copy exists. */
const plainCopies = new Set<string>();

export function isEncryptedRecord(name: string): boolean {
  return ENCRYPTED_NAMES.includes(name) && native.has('secretRead');
}

function readDecrypted(name: string): string | null {
  const text = native.sync('secretRead', name);
  return typeof text === 'string' && text !== '' ? text : null;
}

/** Reads the encrypted record back and compares it: a wrong copy would be read in place of the plain one. */
function writeEncrypted(name: string, text: string): boolean {
  return Boolean(native.sync('secretWrite', name, text)) && readDecrypted(name) === text;
}

function deletePlainCopy(name: string): void {
  deleteStoredText(name);
  plainCopies.delete(name);
}

export function readEncryptedRecord(name: string): string | null {
  const sealed = readDecrypted(name);
  if (sealed !== null) return sealed;
  const text = readStoredText(name);
  if (text === null) return null;
  plainCopies.add(name);
  if (writeEncrypted(name, text)) deletePlainCopy(name);
  else native.sync('secretDelete', name);
  return text;
}

export function writeEncryptedRecord(name: string, text: string): boolean {
  if (native.sync('secretWrite', name, text)) {
    if (plainCopies.has(name)) deletePlainCopy(name);
    return true;
  }
  if (!writeStoredText(name, text)) return false;
  plainCopies.add(name);
  native.sync('secretDelete', name);
  return true;
}

export function deleteEncryptedRecord(name: string): void {
  native.sync('secretDelete', name);
  deletePlainCopy(name);
}

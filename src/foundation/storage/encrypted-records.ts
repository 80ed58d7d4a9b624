/**
 * The two records with the account's keys, which a native host stores encrypted. When encryption fails they are stored
 * as plain files. Only the copy that was written last is kept.
 */
import { native } from '../native';
import { deleteStoredText, readStoredText, writeStoredText } from './device-storage';

const ENCRYPTED_NAMES: readonly string[] = ['qz-account', 'qz-device'];
/**
 * The names of the records that are stored in an unencrypted file, usually because their encryption failed. This file
 * is deleted once the record has been encrypted.
 */
const plainCopies = new Set<string>();

export function isEncryptedRecord(recordName: string): boolean {
  return ENCRYPTED_NAMES.includes(recordName) && native.has('secretRead');
}

function readDecrypted(recordName: string): string | null {
  const text = native.sync('secretRead', recordName);
  return typeof text === 'string' && text !== '' ? text : null;
}

/**
 * Writes a record encrypted, and returns whether reading it back gives the same text. If not, an existing unencrypted
 * copy must stay. A failed read is repeated, because such errors are often temporary.
 */
function writeEncrypted(recordName: string, text: string): boolean {
  if (!native.sync('secretWrite', recordName, text)) return false;
  return (readDecrypted(recordName) ?? readDecrypted(recordName)) === text;
}

function deletePlainCopy(recordName: string): void {
  deleteStoredText(recordName);
  plainCopies.delete(recordName);
}

export function readEncryptedRecord(recordName: string): string | null {
  const sealed = readDecrypted(recordName);
  if (sealed !== null) return sealed;
  const text = readStoredText(recordName);
  if (text === null) return null;
  plainCopies.add(recordName);
  if (writeEncrypted(recordName, text)) deletePlainCopy(recordName);
  else native.sync('secretDelete', recordName);
  return text;
}

export function writeRecordEncryptedIfPossible(recordName: string, text: string): boolean {
  if (writeEncrypted(recordName, text)) {
    if (plainCopies.has(recordName)) deletePlainCopy(recordName);
    return true;
  }
  const isStored = writeStoredText(recordName, text);
  if (isStored) plainCopies.add(recordName);
  // The encrypted copy is read first, so a wrong one would hide the unencrypted copy.
  if (plainCopies.has(recordName)) native.sync('secretDelete', recordName);
  return isStored;
}

export function deleteEncryptedRecord(recordName: string): void {
  native.sync('secretDelete', recordName);
  deletePlainCopy(recordName);
}

/** Auxiliary records: JSON values that are stored beside the open diary, each under a name. */
import { native } from '../native';
import { deleteStoredText, readStoredText, writeStoredText } from './device-storage';
import { tabStorage } from './tab-storage';
import { isClosedPortfolioOrListFile } from './keys';
import { parseJson } from './parse-json';
import {
  deleteEncryptedRecord,
  isEncryptedRecord,
  readEncryptedRecord,
  writeRecordEncryptedIfPossible,
} from './encrypted-records';

/**
 * Returns the names of the records that hold the closed portfolios and the list of portfolios. Returns an empty list in
 * a native host, which can't list its files.
 */
export function listPortfolioFileNamesInBrowser(): string[] {
  return tabStorage.browserFiles.names().filter(isClosedPortfolioOrListFile);
}

export function loadRecordText(recordName: string): string | null {
  if (isClosedPortfolioOrListFile(recordName)) return tabStorage.portfolios.readText(recordName);
  return isEncryptedRecord(recordName) ? readEncryptedRecord(recordName) : readStoredText(recordName);
}

/**
 * Reads a record from the native host. If the text is truncated or can't be decrypted, it is read once more, because
 * such errors are often temporary.
 */
function loadFromHost(recordName: string): unknown {
  const text = loadRecordText(recordName);
  return (
    parseJson(text) ?? (text !== null || isEncryptedRecord(recordName) ? parseJson(loadRecordText(recordName)) : null)
  );
}

function loadFromBrowser(recordName: string): unknown {
  return isClosedPortfolioOrListFile(recordName)
    ? tabStorage.portfolios.read(recordName)
    : parseJson(readStoredText(recordName));
}

export function loadRecord<Value = unknown>(recordName: string): Value | null {
  return (native.available ? loadFromHost(recordName) : loadFromBrowser(recordName)) as Value | null;
}

/**
 * Stores a text that is already JSON, and returns whether that worked. In a browser, true can mean that the write has
 * only begun.
 */
export function saveRecordText(recordName: string, json: string): boolean {
  if (isClosedPortfolioOrListFile(recordName)) return tabStorage.portfolios.write(recordName, json);
  return isEncryptedRecord(recordName)
    ? writeRecordEncryptedIfPossible(recordName, json)
    : writeStoredText(recordName, json);
}

/**
 * Stores a value as JSON and returns whether that worked. In a browser, portfolio files and caches are written in the
 * background: true then only means that the write has begun, and `store.written` tells whether the portfolios are on
 * the disk. Portfolio files can be changed only in the leader tab.
 */
export function saveRecord(recordName: string, value: unknown): boolean {
  return saveRecordText(recordName, JSON.stringify(value) ?? 'null');
}

export function deleteRecord(recordName: string): void {
  if (isClosedPortfolioOrListFile(recordName)) tabStorage.portfolios.delete(recordName);
  else if (isEncryptedRecord(recordName)) deleteEncryptedRecord(recordName);
  else deleteStoredText(recordName);
}

/**
 * Deletes a record to free space. In the leader tab, the deletion is written to the disk even when the disk is full and
 * refuses other changes.
 */
export function deleteRecordToFreeSpace(recordName: string): void {
  deleteRecord(recordName);
  if (tabStorage.leaderElection.isLeader()) tabStorage.browserFiles.prioritizeDeletion(recordName);
}

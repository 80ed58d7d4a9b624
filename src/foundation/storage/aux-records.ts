/** Auxiliary records: JSON values that are stored beside the open diary, each under a name. */
import { native } from '../native';
import { deleteStoredText, readStoredText, writeStoredText } from './device-storage';
import { tabStorage } from './tab-storage';
import { isPortfolioFile } from './keys';
import { parseJson } from './parse-json';
import {
  deleteEncryptedRecord,
  isEncryptedRecord,
  readEncryptedRecord,
  writeEncryptedRecord,
} from './encrypted-records';

/** The names of the portfolio files in a browser's storage. Empty in a native host, which can't list its files. */
export function listPortfolioFileNames(): string[] {
  return tabStorage.browserFiles.names().filter(isPortfolioFile);
}

export function loadAuxText(name: string): string | null {
  if (isPortfolioFile(name)) return tabStorage.portfolios.readText(name);
  return isEncryptedRecord(name) ? readEncryptedRecord(name) : readStoredText(name);
}

/** Reads twice, because a host may return a truncated text or temporarily fail to decrypt a record. */
function loadFromHost(name: string): unknown {
  const text = loadAuxText(name);
  return parseJson(text) ?? (text !== null || isEncryptedRecord(name) ? parseJson(loadAuxText(name)) : null);
}

function loadFromBrowser(name: string): unknown {
  return isPortfolioFile(name) ? tabStorage.portfolios.read(name) : parseJson(readStoredText(name));
}

export function loadAux<Value = unknown>(name: string): Value | null {
  return (native.available ? loadFromHost(name) : loadFromBrowser(name)) as Value | null;
}

/** Stores a text that is JSON already. */
export function saveAuxText(name: string, text: string): boolean {
  if (isPortfolioFile(name)) return tabStorage.portfolios.write(name, text);
  return isEncryptedRecord(name) ? writeEncryptedRecord(name, text) : writeStoredText(name, text);
}

/**
 * Only the leader tab can change the files of portfolios. In a browser, `store.written` tells whether they have reached
 * the disk.
 */
export function saveAux(name: string, value: unknown): boolean {
  return saveAuxText(name, JSON.stringify(value) ?? 'null');
}

export function clearAux(name: string): void {
  if (isPortfolioFile(name)) tabStorage.portfolios.delete(name);
  else if (isEncryptedRecord(name)) deleteEncryptedRecord(name);
  else deleteStoredText(name);
}

/**
 * Deletes a file that is no longer needed. The deletion is written to the disk even when the disk is full and refuses
 * other changes.
 */
export function clearAuxToFreeSpace(name: string): void {
  clearAux(name);
  if (tabStorage.leaderElection.isLeader()) tabStorage.browserFiles.prioritizeDeletion(name);
}

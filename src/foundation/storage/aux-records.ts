/** The records kept beside the diary, each under a name of its own. */
import { native } from '../native';
import { deleteText, readText, writeText } from './device-storage';
import { tabStorage } from './tab-storage';
import { isPortfolioFile } from './keys';
import { parseJson } from './parse-json';
import {
  deleteEncryptedRecord,
  isEncryptedRecord,
  readEncryptedRecord,
  writeEncryptedRecord,
} from './encrypted-records';

/** The names of the portfolios' files that a browser holds. A host can't tell. */
export function portfolioFiles(): string[] {
  return tabStorage.browserFiles.names().filter(isPortfolioFile);
}

export function auxText(name: string): string | null {
  if (isPortfolioFile(name)) return tabStorage.portfolios.text(name);
  return isEncryptedRecord(name) ? readEncryptedRecord(name) : readText(name);
}

/** A host may give a text cut short, or fail to unseal it just now: the next read may bring it whole. */
function fromHost(name: string): unknown {
  const text = auxText(name);
  return parseJson(text) ?? (text !== null || isEncryptedRecord(name) ? parseJson(auxText(name)) : null);
}

function fromBrowser(name: string): unknown {
  return isPortfolioFile(name) ? tabStorage.portfolios.read(name) : parseJson(readText(name));
}

export function loadAux<Value = unknown>(name: string): Value | null {
  return (native.available ? fromHost(name) : fromBrowser(name)) as Value | null;
}

/** A record that is JSON already. */
export function saveAuxText(name: string, text: string): boolean {
  if (isPortfolioFile(name)) return tabStorage.portfolios.write(name, text);
  return isEncryptedRecord(name) ? writeEncryptedRecord(name, text) : writeText(name, text);
}

/** Only the tab that leads changes the portfolios' files. In a browser `written` answers whether they reached the disk. */
export function saveAux(name: string, value: unknown): boolean {
  return saveAuxText(name, JSON.stringify(value) ?? 'null');
}

export function clearAux(name: string): void {
  if (isPortfolioFile(name)) tabStorage.portfolios.delete(name);
  else if (isEncryptedRecord(name)) deleteEncryptedRecord(name);
  else deleteText(name);
}

/** Deletes a file that nothing depends on any more. Its room is free even while all other writes are refused. */
export function discardAux(name: string): void {
  clearAux(name);
  if (tabStorage.leaderElection.isLeader()) tabStorage.browserFiles.prioritizeDeletion(name);
}

/** The records kept beside the diary, each under a name of its own. */
import { native } from '../native';
import { deleteText, readText, writeText } from './device';
import { tabStorage } from './tab-storage';
import { isPortfolios } from './keys';
import { parseJson } from './parse-json';
import { deleteSealed, isSealed, readSealed, writeSealed } from './sealed';

/** The names of the portfolios' files that a browser holds. A host can't tell. */
export function portfolioFiles(): string[] {
  return tabStorage.shelf.names().filter(isPortfolios);
}

export function auxText(name: string): string | null {
  if (isPortfolios(name)) return tabStorage.portfolios.text(name);
  return isSealed(name) ? readSealed(name) : readText(name);
}

/** A host may give a text cut short, or fail to unseal it just now: the next read may bring it whole. */
function fromHost(name: string): unknown {
  const text = auxText(name);
  return parseJson(text) ?? (text !== null || isSealed(name) ? parseJson(auxText(name)) : null);
}

function fromBrowser(name: string): unknown {
  return isPortfolios(name) ? tabStorage.portfolios.read(name) : parseJson(readText(name));
}

export function loadAux<Value = unknown>(name: string): Value | null {
  return (native.available ? fromHost(name) : fromBrowser(name)) as Value | null;
}

/** A record that is JSON already. */
export function saveAuxText(name: string, text: string): boolean {
  if (isPortfolios(name)) return tabStorage.portfolios.write(name, text);
  return isSealed(name) ? writeSealed(name, text) : writeText(name, text);
}

/** Only the tab that leads changes the portfolios' files. In a browser `written` answers whether they reached the disk. */
export function saveAux(name: string, value: unknown): boolean {
  return saveAuxText(name, JSON.stringify(value) ?? 'null');
}

export function clearAux(name: string): void {
  if (isPortfolios(name)) tabStorage.portfolios.delete(name);
  else if (isSealed(name)) deleteSealed(name);
  else deleteText(name);
}

/** Deletes a file that nothing depends on any more. Its room is free even while all other writes are refused. */
export function discardAux(name: string): void {
  clearAux(name);
  if (tabStorage.lead.isLeader()) tabStorage.shelf.giveUp(name);
}

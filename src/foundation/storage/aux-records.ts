/** The records kept beside the diary, each under a name of its own. */
import { native } from '../native';
import { deleteText, parsed, readText, writeText } from './device';
import { takeIn } from './diary';
import { DIARY, isPortfolios, PORTFOLIOS } from './keys';
import { leads } from './lead';
import { withNotes } from './notes';
import { deleteList, readList, writeList } from './portfolio-list';
import { diary, type Doc, idOf } from './ports';
import { deleteSealed, isSealed, readSealed, writeSealed } from './sealed';
import { giveUp, shelvedNames } from './shelf';

/** The portfolio that another tab has open has no file of its own. */
function openElsewhere(name: string): Doc | null {
  if (leads() || !name.startsWith('pf-')) return null;
  const main = parsed<Doc>(readText(DIARY));
  return main && name === `pf-${idOf(main)}` ? withNotes(main) : null;
}

/** The names of the portfolios' files that a browser holds. A host can't tell. */
export function portfolioFiles(): string[] {
  return shelvedNames().filter(isPortfolios);
}

export function auxText(name: string): string | null {
  if (name === PORTFOLIOS) return readList();
  return isSealed(name) ? readSealed(name) : readText(name);
}

function writeAux(name: string, text: string): boolean {
  if (name === PORTFOLIOS) return writeList(text);
  return isSealed(name) ? writeSealed(name, text) : writeText(name, text);
}

/** A host may give a text cut short, or fail to unseal it just now: the next read may bring it whole. */
function readAgain<Value>(name: string, text: string | null): Value | null {
  return native.available && (text !== null || isSealed(name)) ? parsed<Value>(auxText(name)) : null;
}

export function loadAux<Value = unknown>(name: string): Value | null {
  const text = auxText(name);
  return parsed<Value>(text) ?? readAgain<Value>(name, text) ?? (openElsewhere(name) as Value | null);
}

function put(name: string, text: () => string): boolean {
  if (isPortfolios(name) && !leads()) return false;
  const open = isPortfolios(name) ? diary().get() : null;
  // Its notes are for the main file, and mustn't be made again in what is written here.
  if (open && name === `pf-${idOf(open)}`) takeIn();
  const written = writeAux(name, text());
  if (written && isPortfolios(name)) diary().changed();
  return written;
}

/** Only the tab that leads changes the portfolios' files. In a browser `written` answers whether they reached the disk. */
export function saveAux(name: string, value: unknown): boolean {
  return put(name, () => JSON.stringify(value) ?? 'null');
}

/** A record that is JSON already. */
export function saveAuxText(name: string, text: string): boolean {
  return put(name, () => text);
}

export function clearAux(name: string): void {
  if (isPortfolios(name) && !leads()) return;
  if (name === PORTFOLIOS) deleteList();
  else if (isSealed(name)) deleteSealed(name);
  else deleteText(name);
  if (isPortfolios(name)) diary().changed();
}

/** Deletes a file that nothing depends on any more. Its room is free even while all other writes are refused. */
export function discardAux(name: string): void {
  clearAux(name);
  if (leads()) giveUp(name);
}

/** Reads and writes the files of closed portfolios. The open portfolio is in the main file. */
import { store } from '../../foundation/store';
import { withoutDerivedData } from './combined-portfolio-file';
import type { Diary } from '../types';

const fileOf = (id: string): string => `pf-${id}`;

/** The ids of all portfolios that have a file, whether or not the registry lists them. */
export function listPortfolioFileIds(): string[] {
  return store.portfolioFiles().flatMap((name) => /^pf-(.+)/.exec(name)?.[1] ?? []);
}

/** The document in a portfolio's file. Null if there is no file or it contains no diary. */
export function readPortfolio(id: string): Diary | null {
  const doc = store.loadAux<Diary>(fileOf(id));
  return doc?.settings ? doc : null;
}

/** The text that is written into a portfolio's file. */
export function serializePortfolio(id: string, doc: Diary): string {
  doc.pfId = id;
  return JSON.stringify(withoutDerivedData(doc));
}

export function writePortfolio(id: string, doc: Diary): boolean {
  doc.pfId = id;
  return store.saveAux(fileOf(id), withoutDerivedData(doc));
}

export function writePortfolioText(id: string, text: string): boolean {
  return store.saveAuxText(fileOf(id), text);
}

/** The text of a portfolio's file, which may be damaged. */
export function readPortfolioText(id: string): string | null {
  return store.auxText(fileOf(id));
}

export function deletePortfolioFile(id: string): void {
  store.clearAux(fileOf(id));
}

/** Deletes the file of a portfolio that the user has deleted. This also works when the storage is full. */
export function discardPortfolioFile(id: string): void {
  store.discardAux(fileOf(id));
}

/**
 * Keeps a portfolio's damaged file under another name and informs the user. Returns false if there is no space for
 * this.
 */
export function quarantinePortfolioFile(id: string): boolean {
  return store.putAuxAside(fileOf(id));
}

/** Reads and writes the files of closed portfolios. The open portfolio is in the main file. */
import { store } from '../../foundation/store';
import { withoutDerivedData } from './combined-portfolio-file';
import type { Diary } from '../types';

const fileOf = (portfolioId: string): string => `pf-${portfolioId}`;

/** The ids of all portfolios that have a file, whether or not the registry lists them. */
export function listPortfolioFileIds(): string[] {
  return store.portfolioFiles().flatMap((name) => /^pf-(.+)/.exec(name)?.[1] ?? []);
}

/** The document in a portfolio's file. Null if there is no file or it contains no diary. */
export function readPortfolio(portfolioId: string): Diary | null {
  const doc = store.loadAux<Diary>(fileOf(portfolioId));
  return doc?.settings ? doc : null;
}

/** The text that is written into a portfolio's file. */
export function serializePortfolio(portfolioId: string, doc: Diary): string {
  doc.pfId = portfolioId;
  return JSON.stringify(withoutDerivedData(doc));
}

export function writePortfolio(portfolioId: string, doc: Diary): boolean {
  doc.pfId = portfolioId;
  return store.saveAux(fileOf(portfolioId), withoutDerivedData(doc));
}

export function writePortfolioText(portfolioId: string, text: string): boolean {
  return store.saveAuxText(fileOf(portfolioId), text);
}

/** The text of a portfolio's file, which may be damaged. */
export function readPortfolioText(portfolioId: string): string | null {
  return store.auxText(fileOf(portfolioId));
}

export function deletePortfolioFile(portfolioId: string): void {
  store.clearAux(fileOf(portfolioId));
}

/** Deletes the file of a portfolio that the user has deleted. This also works when the storage is full. */
export function discardPortfolioFile(portfolioId: string): void {
  store.discardAux(fileOf(portfolioId));
}

/**
 * Keeps a portfolio's damaged file under another name and informs the user. Returns false if there is no space for
 * this.
 */
export function quarantinePortfolioFile(portfolioId: string): boolean {
  return store.putAuxAside(fileOf(portfolioId));
}

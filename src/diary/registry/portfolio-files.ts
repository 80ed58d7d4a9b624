/** Reads and writes the files of closed portfolios. The open portfolio is in the main file. */
import { store } from '../../foundation/store';
import { omitMemberDataIfCombined } from './combined-portfolio-file';
import type { Diary } from '../types';

const getFileName = (portfolioId: string): string => `pf-${portfolioId}`;

/**
 * The ids of all portfolios that have a file of their own in the browser's storage, whether or not the registry lists
 * them.
 */
export function listPortfolioFileIdsInBrowser(): string[] {
  return store.portfolioFiles().flatMap((name) => /^pf-(.+)/.exec(name)?.[1] ?? []);
}

/** The document in a portfolio's file. Null if there is no file or it contains no diary. */
export function readClosedPortfolio(portfolioId: string): Diary | null {
  const doc = store.loadAux<Diary>(getFileName(portfolioId));
  return doc?.settings ? doc : null;
}

/** The text that is written into a portfolio's file. Also sets the portfolio's id in the document. */
export function serializeClosedPortfolio(portfolioId: string, doc: Diary): string {
  doc.pfId = portfolioId;
  return JSON.stringify(omitMemberDataIfCombined(doc));
}

export function writeClosedPortfolio(portfolioId: string, doc: Diary): boolean {
  doc.pfId = portfolioId;
  return store.saveAux(getFileName(portfolioId), omitMemberDataIfCombined(doc));
}

export function writeClosedPortfolioText(portfolioId: string, text: string): boolean {
  return store.saveAuxText(getFileName(portfolioId), text);
}

/** The text of a portfolio's file, even if it is damaged. Null if there is no file. */
export function readClosedPortfolioText(portfolioId: string): string | null {
  return store.auxText(getFileName(portfolioId));
}

export function deletePortfolioFile(portfolioId: string): void {
  store.clearAux(getFileName(portfolioId));
}

/**
 * Deletes a portfolio's file, even if the disk is full and refuses other changes. Use this when the user deletes a
 * portfolio.
 */
export function deletePortfolioFileDespiteFullStorage(portfolioId: string): void {
  store.discardAux(getFileName(portfolioId));
}

/**
 * Keeps a portfolio's damaged file under another name and informs the user. Returns false if there is no space for
 * this.
 */
export function quarantinePortfolioFile(portfolioId: string): boolean {
  return store.putAuxAside(getFileName(portfolioId));
}

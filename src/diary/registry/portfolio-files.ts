/** The portfolios that aren't open: each in a file of its own. The open one is the main file. */
import { store } from '../../foundation/store';
import { withoutDerivedData } from './combined-portfolio-file';
import type { Diary } from '../types';

const fileOf = (id: string): string => `pf-${id}`;

/** Whose files are known to be there, whatever the registry says. */
export function listPortfolioFileIds(): string[] {
  return store.portfolioFiles().flatMap((name) => /^pf-(.+)/.exec(name)?.[1] ?? []);
}

/** Null when there is none, or when it holds no diary. */
export function readPortfolio(id: string): Diary | null {
  const doc = store.loadAux<Diary>(fileOf(id));
  return doc?.settings ? doc : null;
}

/** What the portfolio's file will hold. */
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

/** What its file holds, whatever that is. */
export function readPortfolioText(id: string): string | null {
  return store.auxText(fileOf(id));
}

export function deletePortfolioFile(id: string): void {
  store.clearAux(fileOf(id));
}

/** One that the person has deleted: it makes room even where there is none. */
export function discardPortfolioFile(id: string): void {
  store.discardAux(fileOf(id));
}

/** Keeps its file under another name and tells the person. False when there is no room for that. */
export function quarantinePortfolioFile(id: string): boolean {
  return store.putAuxAside(fileOf(id));
}

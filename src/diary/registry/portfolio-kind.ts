/** Tells who fills a portfolio. If neither function returns true, the user does. */
import type { Diary } from '../types';

/** Whether the portfolio gets its operations from an exchange account or a wallet. */
export function isLinkedPortfolio(doc: Diary | null | undefined): boolean {
  return doc?.settings.pfKind === 'api';
}

/** Whether the portfolio adds up other portfolios. */
export function isCombinedPortfolio(doc: Diary | null): boolean {
  return doc?.settings.pfKind === 'sum';
}

/**
 * Reads and changes the list of portfolios that a combined portfolio adds up, and rebuilds the open combined portfolio.
 */
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { getOpenDiary, setOpenDiary } from '../opening/open-diary';
import { readClosedPortfolio, writeClosedPortfolio } from '../registry/portfolio-files';
import { getCurrentPortfolioId, listPortfolios, type PortfolioEntry } from '../registry/portfolio-registry';
import { buildPortfolioIfCombined } from './build-portfolio';
import { isCombinedPortfolio } from '../registry/portfolio-kind';
import type { Diary } from '../types';

/** The ids of the portfolios that a combined portfolio adds up. Empty for any other portfolio. */
export function listMemberPortfolioIds(doc: Diary | null = getOpenDiary()): string[] {
  return isCombinedPortfolio(doc) ? [...(doc?.sum?.members ?? [])] : [];
}

/** The combined portfolios that add up the given portfolio, among others. */
export function listCombinedPortfoliosWith(memberId: string): PortfolioEntry[] {
  return listPortfolios().filter(({ id, kind }) => {
    if (kind !== 'sum') return false;
    const doc = id === getCurrentPortfolioId() ? getOpenDiary() : readClosedPortfolio(id);
    return listMemberPortfolioIds(doc).includes(memberId);
  });
}

/**
 * Rebuilds the open combined portfolio from its members and shows a message unless `isQuiet` is true. Returns false if
 * no combined portfolio is open.
 */
export function rebuildOpenCombinedPortfolio(isQuiet = false): boolean {
  const doc = getOpenDiary();
  if (!doc || !isCombinedPortfolio(doc)) return false;
  setOpenDiary(buildPortfolioIfCombined(doc));
  void QZ.app?.afterDataChange(isQuiet ? undefined : T('Общий портфель обновлён'));
  return true;
}

/** Changes which portfolios a combined portfolio adds up. Returns whether the change was saved. */
export function changePortfoliosToCombine(id: string, memberIdList: readonly string[]): boolean {
  const members = [...new Set(memberIdList.filter(Boolean))];
  const open = id === getCurrentPortfolioId();
  const doc = open ? getOpenDiary() : readClosedPortfolio(id);
  if (!doc || !isCombinedPortfolio(doc)) return false;
  doc.sum = { created: doc.createdAt, ...doc.sum, members };
  // With other members the same asset id may mean another asset, so the stored live prices are dropped.
  doc.live = null;
  return open ? rebuildOpenCombinedPortfolio(true) && store.flush() : writeClosedPortfolio(id, doc);
}

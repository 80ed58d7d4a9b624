/**
 * Reads and changes the list of portfolios that a combined portfolio adds up, and rebuilds the open combined portfolio.
 */
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { get, set } from '../opening/open-diary';
import { readClosedPortfolio, writeClosedPortfolio } from '../registry/portfolio-files';
import { current } from '../registry/portfolio-registry';
import { openable } from './build-portfolio';
import { isCombinedPortfolio } from '../registry/portfolio-kind';
import type { Diary } from '../types';

/** The ids of the portfolios that a combined portfolio adds up. Empty for any other portfolio. */
export function memberIds(doc: Diary | null = get()): string[] {
  return isCombinedPortfolio(doc) ? [...(doc?.sum?.members ?? [])] : [];
}

/**
 * Rebuilds the open combined portfolio from its members and shows a message unless `isQuiet` is true. Returns false if
 * no combined portfolio is open.
 */
export function refresh(isQuiet = false): boolean {
  const doc = get();
  if (!doc || !isCombinedPortfolio(doc)) return false;
  set(openable(doc));
  void QZ.app?.afterDataChange(isQuiet ? undefined : T('Общий портфель обновлён'));
  return true;
}

/** Changes which portfolios a combined portfolio adds up. Returns whether the change was saved. */
export function setMembers(id: string, memberIdList: readonly string[]): boolean {
  const members = [...new Set(memberIdList.filter(Boolean))];
  const open = id === current();
  const doc = open ? get() : readClosedPortfolio(id);
  if (!doc || !isCombinedPortfolio(doc)) return false;
  doc.sum = { created: doc.createdAt, ...doc.sum, members };
  // With other members the same asset id may mean another asset, so the stored live prices are dropped.
  doc.live = null;
  return open ? refresh(true) && store.flush() : writeClosedPortfolio(id, doc);
}

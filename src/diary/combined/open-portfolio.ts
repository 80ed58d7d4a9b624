import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { get, set } from '../opening/open-diary';
import { readPortfolio, writePortfolio } from '../registry/portfolio-files';
import { current } from '../registry/portfolio-registry';
import { openable } from './build-portfolio';
import { isCombinedPortfolio } from '../registry/combined-portfolio-file';
import type { Diary } from '../types';

export function memberIds(doc: Diary | null = get()): string[] {
  return isCombinedPortfolio(doc) ? [...(doc?.sum?.members ?? [])] : [];
}

/** Puts the open sum together again. False when the open portfolio is none. */
export function refresh(quiet = false): boolean {
  const doc = get();
  if (!doc || !isCombinedPortfolio(doc)) return false;
  set(openable(doc));
  void QZ.app?.afterDataChange(quiet ? undefined : T('Общий портфель обновлён'));
  return true;
}

export function setMembers(id: string, ids: readonly string[]): boolean {
  const members = [...new Set(ids.filter(Boolean))];
  const open = id === current();
  const doc = open ? get() : readPortfolio(id);
  if (!doc || !isCombinedPortfolio(doc)) return false;
  doc.sum = { created: doc.createdAt, ...doc.sum, members };
  // Among other members the same id may be another asset.
  doc.live = null;
  return open ? refresh(true) && store.flush() : writePortfolio(id, doc);
}

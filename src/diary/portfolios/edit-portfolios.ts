import { T } from '../../foundation/i18n';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { newDb } from '../document/document';
import { get } from '../opening/open-diary';
import { deletePortfolioFile, readClosedPortfolio, writeClosedPortfolio } from '../registry/portfolio-files';
import {
  deleteStoredRegistry,
  count,
  current,
  entry,
  createPortfolioEntry,
  DEFAULT_PORTFOLIO_ID,
  DEFAULT_PORTFOLIO_NAME,
  deletePortfolios,
  createPortfolioId,
  getPortfolioSource,
  registry,
  setCurrentPortfolioIdInMemory,
  setCachedRegistry,
  stamp,
  writeRegistry,
} from '../registry/portfolio-registry';
import { deleteRestorePlan } from './restore';
import { copyAppWideData } from '../registry/data-ownership';
import { refuse, switchTo } from './switch-portfolio';
import { memberIds, refresh } from '../combined/open-portfolio';
import type { Settings } from '../settings';
import type { AccountConnection, Diary } from '../types';
import { $, setText } from '../../foundation/ui/elements';

export interface NewPortfolioOptions {
  /** The exchange account or wallet that fills the portfolio. */
  api?: AccountConnection;
  /** The ids of the portfolios that a new combined portfolio adds up. Absent for any other portfolio. */
  sum?: readonly string[];
}

function createPortfolioSettings({ api, sum }: NewPortfolioOptions, open: Settings): Partial<Settings> {
  if (api) return { pfKind: 'api', setup: 'done', useCats: false };
  const useCats = open.useCats === undefined ? {} : { useCats: open.useCats };
  return sum ? { pfKind: 'sum', setup: 'done', ...useCats } : { setup: 'new', ...useCats };
}

function createPortfolioDocument(name: string, options: NewPortfolioOptions, open: Diary): Diary {
  const doc = newDb();
  copyAppWideData(open, doc);
  Object.assign(
    doc.settings,
    { portfolioName: name || T('Новый портфель') },
    createPortfolioSettings(options, open.settings),
  );
  if (options.api) doc.api = options.api;
  if (options.sum) doc.sum = { members: [...options.sum], created: Date.now() };
  return doc;
}

/**
 * Creates a portfolio, opens it and returns its id. Returns null if it couldn't be stored or opened; nothing of it
 * remains then.
 */
export function create(name: string, options: NewPortfolioOptions = {}): string | null {
  const open = get();
  if (!open || !store.flush()) return null;
  const id = createPortfolioId();
  const doc = createPortfolioDocument(name, options, open);
  const before = registry();
  setCachedRegistry({
    ...before,
    list: [...before.list, { ...createPortfolioEntry(id, doc), usd: 0, ...getPortfolioSource(doc) }],
  });
  // If the registry didn't list both portfolios, the one that closes now could never be found again.
  const written = writeClosedPortfolio(id, doc) && writeRegistry();
  if (!written) refuse(T('Не удалось сохранить портфель'));
  if (written && switchTo(id)) {
    QZ.cloud?.portfolioCreated(id);
    return id;
  }
  setCachedRegistry(before);
  writeRegistry();
  deletePortfolioFile(id);
  return null;
}

export function rename(id: string, newName: string): void {
  const name = newName.trim();
  const renamed = entry(id);
  if (!name || !renamed) return;
  renamed.name = name;
  const doc = id === current() ? get() : readClosedPortfolio(id);
  if (doc && id === current()) {
    doc.settings.portfolioName = name === T(DEFAULT_PORTFOLIO_NAME) ? DEFAULT_PORTFOLIO_NAME : name;
    QZ.app?.save();
    setText($('#pf-name'), T(doc.settings.portfolioName));
  } else if (doc) {
    doc.settings.portfolioName = name;
    if (!writeClosedPortfolio(id, doc)) refuse(T('Не удалось сохранить портфель'));
  }
  writeRegistry();
}

/**
 * Deletes a portfolio. If it is open, another one is opened first. Returns false if it wasn't deleted, for example
 * because it is the last one.
 */
export function remove(id: string): boolean {
  const removed = entry(id);
  if (!removed || count() < 2) return false;
  store.tryFlush();
  if (id === current()) {
    const next = registry().list.find((one) => one.id !== id);
    if (!next || !switchTo(next.id)) return false;
  }
  if (!deletePortfolios([id])) return false;
  // A combined portfolio contains no data of its own, so deleting it needs no decision at the next sign-in.
  if (removed.kind !== 'sum') QZ.cloud?.endAgreement(id);
  emit('portfolio:removed', id);
  // Changes that didn't fit into the full storage before may fit now.
  store.tryFlush();
  if (memberIds().includes(id)) refresh(true);
  return true;
}

/**
 * Deletes all portfolios except the open diary. The caller must then replace this diary and its main file by a new one.
 */
export function wipeAll(): void {
  const ids = registry().list.map((one) => one.id);
  deletePortfolios(ids.filter((id) => id !== current()));
  for (const id of [...ids, current(), DEFAULT_PORTFOLIO_ID]) deletePortfolioFile(id);
  deleteRestorePlan();
  deleteStoredRegistry();
  setCurrentPortfolioIdInMemory(DEFAULT_PORTFOLIO_ID);
  const open = get();
  if (open) stamp(open);
}

/** All portfolios except the open one, for a backup. Portfolios whose files can't be read are left out. */
export function others(): { id: string; name: string; db: Diary }[] {
  if (count() < 2) return [];
  return registry().list.flatMap(({ id, name }) => {
    const db = id === current() ? null : readClosedPortfolio(id);
    return db ? [{ id, name, db }] : [];
  });
}

import { T } from '../../foundation/i18n';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { createEmptyDiary } from '../document/document';
import { getOpenDiary } from '../opening/open-diary';
import { deletePortfolioFile, readClosedPortfolio, writeClosedPortfolio } from '../registry/portfolio-files';
import {
  deleteStoredRegistry,
  countPortfolios,
  getCurrentPortfolioId,
  findPortfolioEntry,
  createPortfolioEntry,
  DEFAULT_PORTFOLIO_ID,
  DEFAULT_PORTFOLIO_NAME,
  deletePortfolios,
  createPortfolioId,
  getPortfolioSource,
  getPortfolioRegistry,
  setCurrentPortfolioIdInMemory,
  setCachedRegistry,
  writePortfolioId,
  writeRegistry,
} from '../registry/portfolio-registry';
import { deleteRestorePlan } from './restore';
import { copyAppWideData } from '../registry/data-ownership';
import { showErrorAndReturnFalse, switchPortfolio } from './switch-portfolio';
import { listMemberPortfolioIds, rebuildOpenCombinedPortfolio } from '../combined/open-portfolio';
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
  // A linked portfolio has no categories from the start, so it doesn't tell whether the user wants them.
  const useCats = open.useCats === undefined || open.pfKind === 'api' ? {} : { useCats: open.useCats };
  return sum ? { pfKind: 'sum', setup: 'done', ...useCats } : { setup: 'new', ...useCats };
}

function createPortfolioDocument(name: string, options: NewPortfolioOptions, open: Diary): Diary {
  const doc = createEmptyDiary();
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
export function createAndOpenPortfolio(name: string, options: NewPortfolioOptions = {}): string | null {
  const open = getOpenDiary();
  if (!open || !store.flush()) return null;
  const id = createPortfolioId();
  const doc = createPortfolioDocument(name, options, open);
  const before = getPortfolioRegistry();
  setCachedRegistry({
    ...before,
    list: [...before.list, { ...createPortfolioEntry(id, doc), usd: 0, ...getPortfolioSource(doc) }],
  });
  // If the registry didn't list both portfolios, the one that closes now could never be found again.
  const written = writeClosedPortfolio(id, doc) && writeRegistry();
  if (!written) showErrorAndReturnFalse(T('Не удалось сохранить портфель'));
  if (written && switchPortfolio(id)) {
    QZ.cloud?.portfolioCreated(id);
    return id;
  }
  setCachedRegistry(before);
  writeRegistry();
  deletePortfolioFile(id);
  return null;
}

export function renamePortfolio(id: string, newName: string): void {
  const name = newName.trim();
  const renamed = findPortfolioEntry(id);
  if (!name || !renamed) return;
  renamed.name = name;
  const doc = id === getCurrentPortfolioId() ? getOpenDiary() : readClosedPortfolio(id);
  if (doc && id === getCurrentPortfolioId()) {
    doc.settings.portfolioName = name === T(DEFAULT_PORTFOLIO_NAME) ? DEFAULT_PORTFOLIO_NAME : name;
    QZ.app?.save();
    setText($('#pf-name'), T(doc.settings.portfolioName));
  } else if (doc) {
    doc.settings.portfolioName = name;
    if (!writeClosedPortfolio(id, doc)) showErrorAndReturnFalse(T('Не удалось сохранить портфель'));
  }
  writeRegistry();
}

/**
 * Deletes a portfolio. If it is open, another one is opened first. Returns false if it wasn't deleted, for example
 * because it is the last one.
 */
export function removePortfolio(id: string): boolean {
  const removed = findPortfolioEntry(id);
  if (!removed || countPortfolios() < 2) return false;
  store.tryFlush();
  if (id === getCurrentPortfolioId()) {
    const next = getPortfolioRegistry().list.find((one) => one.id !== id);
    if (!next || !switchPortfolio(next.id)) return false;
  }
  if (!deletePortfolios([id])) return false;
  // A combined portfolio contains no data of its own, so deleting it needs no decision at the next sign-in.
  if (removed.kind !== 'sum') QZ.cloud?.endAgreement(id);
  emit('portfolio:removed', id);
  // Changes that didn't fit into the full storage before may fit now.
  store.tryFlush();
  if (listMemberPortfolioIds().includes(id)) rebuildOpenCombinedPortfolio(true);
  return true;
}

/**
 * Deletes all portfolios except the open diary. The caller must then replace this diary and its main file by a new one.
 */
export function deleteAllOtherPortfolios(): void {
  const ids = getPortfolioRegistry().list.map((one) => one.id);
  deletePortfolios(ids.filter((id) => id !== getCurrentPortfolioId()));
  for (const id of [...ids, getCurrentPortfolioId(), DEFAULT_PORTFOLIO_ID]) deletePortfolioFile(id);
  deleteRestorePlan();
  deleteStoredRegistry();
  setCurrentPortfolioIdInMemory(DEFAULT_PORTFOLIO_ID);
  const open = getOpenDiary();
  if (open) writePortfolioId(open);
}

/** All portfolios except the open one, for a backup. Portfolios whose files can't be read are left out. */
export function readOtherPortfolios(): { id: string; name: string; db: Diary }[] {
  if (countPortfolios() < 2) return [];
  return getPortfolioRegistry().list.flatMap(({ id, name }) => {
    const db = id === getCurrentPortfolioId() ? null : readClosedPortfolio(id);
    return db ? [{ id, name, db }] : [];
  });
}

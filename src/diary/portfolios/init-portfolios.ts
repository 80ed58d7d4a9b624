/** Determines which portfolio is open after a start, and repairs the registry. */
import { get, set } from '../opening/open-diary';
import { listPortfolioFileIdsInBrowser, readClosedPortfolio } from '../registry/portfolio-files';
import {
  current,
  entry,
  createPortfolioEntry,
  DEFAULT_PORTFOLIO_ID,
  reloadRegistry,
  createPortfolioId,
  getPortfolioSource,
  type PortfolioEntry,
  registry,
  setCurrentPortfolioIdInMemory,
  setCachedRegistry,
  stamp,
  deleteFilesOfDeletedPortfolios,
  writeRegistry,
} from '../registry/portfolio-registry';
import { resumeInterruptedRestore } from './restore';
import { openable } from '../combined/build-portfolio';
import { isCombinedPortfolio } from '../registry/combined-portfolio-file';
import type { Diary } from '../types';

function isEmpty({ assets, ops, days, stakes }: Diary): boolean {
  return [assets, ops, days, stakes].every((list) => list.length === 0);
}

function canOpen(doc: Diary): boolean {
  try {
    set(doc);
    return true;
  } catch (error) {
    console.error('portfolio', error);
    return false;
  }
}

/**
 * Chooses the id of a diary that has none, because it comes from an old version or because the main file couldn't be
 * read. The diary gets the id of the portfolio that was open last, unless that portfolio has a complete file of its
 * own. In that case an empty diary is replaced by the one in the file. If the diary isn't empty, or the file can't be
 * opened, the diary gets a new id.
 */
function chooseIdForUnnamedDiary(doc: Diary): void {
  const known = reloadRegistry();
  const wanted = known?.current ?? DEFAULT_PORTFOLIO_ID;
  const whole = readClosedPortfolio(wanted);
  if (!whole && known && isEmpty(doc)) doc.settings.portfolioName = entry(wanted)?.name ?? doc.settings.portfolioName;
  const free = !whole || (isEmpty(doc) && canOpen(whole));
  setCurrentPortfolioIdInMemory(free ? wanted : createPortfolioId());
}

/**
 * The closed portfolios that have files, for a new registry if the old one is missing. A native host can't list its
 * files, so only the default portfolio is found there.
 */
function listUnregisteredPortfolios(): PortfolioEntry[] {
  return [...new Set([DEFAULT_PORTFOLIO_ID, ...listPortfolioFileIdsInBrowser()])].flatMap((id) => {
    const doc = id === current() ? null : readClosedPortfolio(id);
    return doc ? { ...createPortfolioEntry(id, doc), ...getPortfolioSource(doc) } : [];
  });
}

/**
 * Repairs the registry, which is the stored list of portfolios. If the app ended before the registry was written, the
 * open portfolio may be missing there or not be marked as open. A missing registry is created again from the
 * portfolios' files. Also deletes the files of deleted portfolios.
 */
function repairRegistry(doc: Diary): void {
  const known = reloadRegistry();
  if (!known) {
    const list = listUnregisteredPortfolios();
    if (list.length === 0) return;
    setCachedRegistry({ v: 1, current: DEFAULT_PORTFOLIO_ID, list });
  }
  const listed = entry(current()) !== null;
  if (!listed) registry().list.unshift(createPortfolioEntry(current(), doc));
  if (!listed || registry().current !== current()) writeRegistry();
  deleteFilesOfDeletedPortfolios();
}

/**
 * Determines the id of the open portfolio and repairs the list of portfolios. Runs after the main file was opened, and
 * again after this tab has written its portfolio over another one in the main file.
 */
export function init(): void {
  const read = get();
  if (!read) return;
  reloadRegistry();
  if (read.pfId) setCurrentPortfolioIdInMemory(read.pfId);
  else chooseIdForUnnamedDiary(read);
  resumeInterruptedRestore();
  const doc = get() ?? read;
  stamp(doc);
  repairRegistry(doc);
  if (isCombinedPortfolio(doc)) set(openable(doc));
}

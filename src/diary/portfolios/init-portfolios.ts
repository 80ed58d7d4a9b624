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
 * Determines the id of a diary that has none. Such a diary comes from an old version with a single portfolio, or it is
 * new because the main file couldn't be read. If the id that it would get belongs to a portfolio with a complete file,
 * this file isn't replaced: an empty diary gives way to that portfolio, and any other diary gets a new id.
 */
function chooseIdForUnnamedDiary(doc: Diary): void {
  const known = reloadRegistry();
  const wanted = known?.current ?? DEFAULT_PORTFOLIO_ID;
  const whole = readClosedPortfolio(wanted);
  if (!whole && known && isEmpty(doc)) doc.settings.portfolioName = entry(wanted)?.name ?? doc.settings.portfolioName;
  const free = !whole || (isEmpty(doc) && canOpen(whole));
  setCurrentPortfolioIdInMemory(free ? wanted : createPortfolioId());
}

/** The closed portfolios whose files exist. Used when the registry is missing. */
function listUnregisteredPortfolios(): PortfolioEntry[] {
  return [...new Set([DEFAULT_PORTFOLIO_ID, ...listPortfolioFileIdsInBrowser()])].flatMap((id) => {
    const doc = id === current() ? null : readClosedPortfolio(id);
    return doc ? { ...createPortfolioEntry(id, doc), ...getPortfolioSource(doc) } : [];
  });
}

/**
 * Repairs the registry, the stored list of portfolios. It may not name the portfolio that is open according to the main
 * file, because the app may have ended before the registry was written.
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
 * Determines the id of the open portfolio and repairs the list of portfolios. Runs after the main file was read and
 * opened, and again when this tab has replaced another portfolio in the main file by its own.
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

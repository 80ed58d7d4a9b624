/** Determines which portfolio is open after a start, and repairs the registry. */
import { isDiaryEmpty } from '../document/document';
import { getOpenDiary, setOpenDiary } from '../opening/open-diary';
import { listPortfolioFileIdsInBrowser, readClosedPortfolio } from '../registry/portfolio-files';
import {
  getCurrentPortfolioId,
  findPortfolioEntry,
  createPortfolioEntry,
  DEFAULT_PORTFOLIO_ID,
  reloadRegistry,
  createPortfolioId,
  getPortfolioSource,
  type PortfolioEntry,
  getPortfolioRegistry,
  setCurrentPortfolioIdInMemory,
  setCachedRegistry,
  writePortfolioId,
  deleteFilesOfDeletedPortfolios,
  writeRegistry,
} from '../registry/portfolio-registry';
import { resumeInterruptedRestore } from './restore';
import { buildPortfolioIfCombined } from '../combined/build-portfolio';
import { isCombinedPortfolio } from '../registry/portfolio-kind';
import type { Diary } from '../types';

function canOpen(doc: Diary): boolean {
  try {
    setOpenDiary(doc);
    return true;
  } catch (error) {
    console.error('portfolio', error);
    return false;
  }
}

/**
 * Chooses the portfolio id of a diary that has none, because the diary comes from an old version or because the main
 * file couldn't be read. Usually this is the id of the portfolio that was open last. If that portfolio has a complete
 * file of its own, the diary gets a new id, so that both are kept. But if the diary is empty and the file can be
 * opened, the diary gets the old id and is replaced by the one in the file.
 */
function chooseIdForUnnamedDiary(doc: Diary): void {
  const known = reloadRegistry();
  const wanted = known?.current ?? DEFAULT_PORTFOLIO_ID;
  const whole = readClosedPortfolio(wanted);
  if (!whole && known && isDiaryEmpty(doc))
    doc.settings.portfolioName = findPortfolioEntry(wanted)?.name ?? doc.settings.portfolioName;
  const free = !whole || (isDiaryEmpty(doc) && canOpen(whole));
  setCurrentPortfolioIdInMemory(free ? wanted : createPortfolioId());
}

/**
 * Finds the closed portfolios by their files, so that a missing registry can be created again. In a native host only
 * the default portfolio is found, because the host can't list its files.
 */
function listUnregisteredPortfolios(): PortfolioEntry[] {
  return [...new Set([DEFAULT_PORTFOLIO_ID, ...listPortfolioFileIdsInBrowser()])].flatMap((id) => {
    const doc = id === getCurrentPortfolioId() ? null : readClosedPortfolio(id);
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
  const listed = findPortfolioEntry(getCurrentPortfolioId()) !== null;
  if (!listed) getPortfolioRegistry().list.unshift(createPortfolioEntry(getCurrentPortfolioId(), doc));
  if (!listed || getPortfolioRegistry().current !== getCurrentPortfolioId()) writeRegistry();
  deleteFilesOfDeletedPortfolios();
}

/**
 * Determines the id of the open portfolio and repairs the list of portfolios. Runs after the main file was opened. Runs
 * again if the main file contained another portfolio and this tab has replaced it with its own.
 */
export function initPortfolios(): void {
  const read = getOpenDiary();
  if (!read) return;
  reloadRegistry();
  if (read.pfId) setCurrentPortfolioIdInMemory(read.pfId);
  else chooseIdForUnnamedDiary(read);
  resumeInterruptedRestore();
  const doc = getOpenDiary() ?? read;
  writePortfolioId(doc);
  repairRegistry(doc);
  if (isCombinedPortfolio(doc)) setOpenDiary(buildPortfolioIfCombined(doc));
}

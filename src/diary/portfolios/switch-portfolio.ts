/**
 * Closes the open portfolio and opens another one. Each portfolio has a complete copy on the disk at every moment: the
 * closing one is written to a file of its own before the main file is replaced, and the file of the opening one is
 * deleted last. If the app ends in between, the next start opens what the main file contains.
 */
import { T } from '../../foundation/i18n';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { canRepairLoseData } from '../opening/document-shape';
import { copyDiaryWithoutBrokenRecords } from '../opening/broken-records';
import { getOpenDiary, setOpenDiary } from '../opening/open-diary';
import {
  deletePortfolioFile,
  quarantinePortfolioFile,
  readClosedPortfolio,
  writeClosedPortfolio,
} from '../registry/portfolio-files';
import {
  getCurrentPortfolioId,
  findPortfolioEntry,
  listPortfolios,
  setCurrentPortfolioIdInMemory,
  writeRegistry,
} from '../registry/portfolio-registry';
import { copyAppWideData } from '../registry/data-ownership';
import { buildPortfolioIfCombined } from '../combined/build-portfolio';
import type { Diary } from '../types';
import { toast } from '../../foundation/ui/toasts';

/**
 * How long an action waits for this browser tab to become the leader, the only tab that may write files. After this
 * time the action runs anyway.
 */
const LEADER_TIMEOUT_MS = 2000;
const LEADER_CHECK_INTERVAL_MS = 40;

/** Shows an error message. Returns false, so that a caller can return the result. */
export function showErrorAndReturnFalse(message: string): false {
  toast(message, 'err');
  return false;
}

/**
 * Opens a diary under an id, calls `completeDiary` and writes the diary as the main file. If it can't be written, the
 * previous diary is opened again, the storage informs the user, and the result is false. Throws an error if the diary
 * can't be opened.
 */
export function openAndSavePortfolioOrRevert(id: string, doc: Diary, completeDiary?: () => void): boolean {
  const before = getOpenDiary();
  const beforeId = getCurrentPortfolioId();
  doc.pfId = id;
  setOpenDiary(buildPortfolioIfCombined(doc));
  setCurrentPortfolioIdInMemory(id);
  completeDiary?.();
  if (store.saveNow()) return true;
  setCurrentPortfolioIdInMemory(beforeId);
  if (before) setOpenDiary(before);
  return false;
}

/**
 * Opens a portfolio. If a broken record prevents this, the portfolio is opened without the record, and the user is
 * informed.
 */
function openWithoutBrokenRecords(id: string, doc: Diary): boolean {
  try {
    return openAndSavePortfolioOrRevert(id, doc);
  } catch (error) {
    console.error('portfolio', error);
    const readable = copyDiaryWithoutBrokenRecords(doc);
    if (!readable || !quarantinePortfolioFile(id)) throw error;
    return openAndSavePortfolioOrRevert(id, readable);
  }
}

function refreshScreens(id: string): void {
  const { app } = QZ;
  if (app) {
    app.forgetLive();
    app.renderShell();
    void app.afterDataChange();
  }
  emit('portfolio:changed', id);
}

/**
 * Opens another portfolio, and returns whether it is open now. In a browser, the portfolio may not be on the disk yet
 * at this moment; `store.written` waits until it is.
 */
export function switchPortfolio(id: string): boolean {
  const closing = getOpenDiary();
  const closingId = getCurrentPortfolioId();
  if (!closing || id === closingId) return closing !== null;
  // Recent entries are saved first. The other tabs receive them, and the main file is as new as the copy that is made
  // below.
  if (!store.flush()) return false;
  const opening = readClosedPortfolio(id);
  if (!opening || (canRepairLoseData(opening) && !quarantinePortfolioFile(id)))
    return showErrorAndReturnFalse(T('Не удалось открыть портфель'));
  listPortfolios();
  closing.updatedAt = Date.now();
  if (!writeClosedPortfolio(closingId, closing)) return showErrorAndReturnFalse(T('Не удалось сохранить портфель'));

  copyAppWideData(closing, opening);
  try {
    if (!openWithoutBrokenRecords(id, opening)) {
      // The main file contains this portfolio again, and the copy would take up space that the main file needs.
      if (store.saveNow()) deletePortfolioFile(closingId);
      return false;
    }
  } catch (error) {
    console.error('portfolio', error);
    deletePortfolioFile(closingId);
    return showErrorAndReturnFalse(T('Не удалось открыть портфель'));
  }
  writeRegistry();
  deletePortfolioFile(id);
  refreshScreens(id);
  return true;
}

/**
 * Runs an action as soon as this tab is the leader, because only the leader may write the diary's files. The tab in
 * which the user acts becomes the leader within a moment. If it doesn't within `LEADER_TIMEOUT_MS`, the action runs
 * anyway, and must handle that its files may not be written.
 */
export function runWhenTabBecomesLeader(action: () => unknown): void {
  const end = Date.now() + LEADER_TIMEOUT_MS;
  const look = (): void => {
    if (store.leads() || Date.now() > end) action();
    else setTimeout(look, LEADER_CHECK_INTERVAL_MS);
  };
  look();
}

/** Opens a portfolio that the user has chosen. If it can't be written to the disk, the previous one is opened again. */
export function openChosenPortfolio(id: string, afterOpening?: () => void): void {
  if (id === getCurrentPortfolioId()) return;
  const name = T(findPortfolioEntry(id)?.name ?? '');
  runWhenTabBecomesLeader(async () => {
    const before = getCurrentPortfolioId();
    if (id === before || !switchPortfolio(id)) return;
    afterOpening?.();
    if (await store.written()) toast(T('Открыт портфель «{n}»', { n: name }), 'ok');
    else if (id === getCurrentPortfolioId()) switchPortfolio(before);
  });
}

/**
 * One portfolio closes and another one opens. At every moment each has a whole copy on the disk:
 * the one that closes is in its own file before the main file is written over, and the file of the one
 * that opens goes last. Cut short anywhere, the next start opens what the main file holds.
 */
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { canRepairLoseData } from '../opening/document-shape';
import { withoutBrokenRecords } from '../opening/broken-records';
import { get, set } from '../opening/open-diary';
import {
  deletePortfolioFile,
  quarantinePortfolioFile,
  readPortfolio,
  writePortfolio,
} from '../registry/portfolio-files';
import { current, entry, list, setCurrentPortfolioId, writeRegistry } from '../registry/portfolio-registry';
import { copyAppData } from '../registry/data-ownership';
import { openable } from '../combined/build-portfolio';
import type { Diary } from '../types';
import { toast } from '../../foundation/ui/toasts';

/** How long a press waits until this tab of the browser may write. */
const LEAD_MS = 2000;
const LOOK_MS = 40;

export function refuse(message: string): false {
  toast(message, 'err');
  return false;
}

/**
 * Opens a diary under an id, completes it and writes it as the main file. When that fails the one before is open again,
 * and the storage has told the person.
 */
export function openAndSavePortfolio(id: string, doc: Diary, complete?: () => void): boolean {
  const before = get();
  const beforeId = current();
  doc.pfId = id;
  set(openable(doc));
  setCurrentPortfolioId(id);
  complete?.();
  if (store.saveNow()) return true;
  setCurrentPortfolioId(beforeId);
  if (before) set(before);
  return false;
}

/** One odd value in a record doesn't keep a portfolio closed: it opens without that one, and the person is told. */
function putWhatOpens(id: string, doc: Diary): boolean {
  try {
    return openAndSavePortfolio(id, doc);
  } catch (error) {
    console.error('portfolio', error);
    const rest = withoutBrokenRecords(doc);
    if (!rest || !quarantinePortfolioFile(id)) throw error;
    return openAndSavePortfolio(id, rest);
  }
}

/** The screens show the diary that is open now. */
function show(id: string): void {
  const { app } = QZ;
  if (app) {
    app.forgetLive();
    app.renderShell();
    void app.afterDataChange();
  }
  QZ.emit('portfolio:changed', id);
}

/** Whether a browser's disk took it is answered by `written` of the store, as for every change of the portfolios. */
export function switchTo(id: string): boolean {
  const closing = get();
  const closingId = current();
  if (!closing || id === closingId) return closing !== null;
  // First what was typed a moment ago: the other tabs hear of it, and the main file is as new as the copy made here.
  if (!store.flush()) return false;
  const opening = readPortfolio(id);
  if (!opening || (canRepairLoseData(opening) && !quarantinePortfolioFile(id)))
    return refuse(T('Не удалось открыть портфель'));
  list();
  closing.updatedAt = Date.now();
  if (!writePortfolio(closingId, closing)) return refuse(T('Не удалось сохранить портфель'));

  copyAppData(closing, opening);
  try {
    if (!putWhatOpens(id, opening)) {
      // The copy would take the room that the main file needs.
      if (store.saveNow()) deletePortfolioFile(closingId);
      return false;
    }
  } catch (error) {
    console.error('portfolio', error);
    deletePortfolioFile(closingId);
    return refuse(T('Не удалось открыть портфель'));
  }
  writeRegistry();
  deletePortfolioFile(id);
  show(id);
  return true;
}

/** Of several tabs only one writes; the one in which the person acts becomes it a moment later. */
export function runWhenLeader(act: () => unknown): void {
  const end = Date.now() + LEAD_MS;
  const look = (): void => {
    if (store.leads() || Date.now() > end) act();
    else setTimeout(look, LOOK_MS);
  };
  look();
}

/** Opens a portfolio for the person who chose it. When there is no room for that, the one before is open again. */
export function open(id: string, after?: () => void): void {
  if (id === current()) return;
  const name = T(entry(id)?.name ?? '');
  runWhenLeader(async () => {
    const before = current();
    if (id === before || !switchTo(id)) return;
    after?.();
    if (await store.written()) toast(T('Открыт портфель «{n}»', { n: name }), 'ok');
    else if (id === current()) switchTo(before);
  });
}

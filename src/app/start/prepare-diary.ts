/**
 * Prepares the diary before the first screen: imports a history that is included in the build, or converts a diary of
 * the first version.
 */
import { engine } from '../../diary/engine';
import type { ImportResult } from '../../diary/opening/import';
import type { Diary } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { isDiaryEmptyExceptNotes } from '../is-diary-empty';
import { loop } from '../live/loop';
import { goToPage } from '../pages/navigation';
import { saveDiaryLater } from '../save';
import { state } from '../state';
import { migrateOpenDiaryFromFirstVersion } from './migrate-first-version';
import {
  tryReadBundledPortfolioHistory,
  markBundledPortfolioHistoryImported,
  isBundledPortfolioHistoryImported,
  readBundledPortfolioHistory,
} from './bundled-history';
import { toast } from '../../foundation/ui/toasts';
import { formatDate } from '../../foundation/time/date-text';

const IMPORTED_MESSAGE = 'Загружены ваши данные из Excel: {a} — {b}. Сегодня считается онлайн по живым котировкам';

/** Formats the first and the last day for the placeholders `{a}` and `{b}` of a message. */
function formatSpan(days: ImportResult['days']): { a: string; b: string } {
  return { a: formatDate(days[0]?.d, 'num'), b: formatDate(days.at(-1)?.d, 'num') };
}

function importHistory(bundledHistory: ImportResult): void {
  engine.applyImport(bundledHistory);
  markBundledPortfolioHistoryImported();
}

/**
 * Returns the part of the history included with the app that is older than the diary's first imported day: its days,
 * notes and reports. Returns null if there is no such part.
 */
function selectOlderPart(doc: Diary, bundledHistory: ImportResult): ImportResult | null {
  const first = doc.days
    .filter(({ src }) => !src || src === 'excel')
    .map(({ d }) => d)
    .toSorted()[0];
  const days = first ? bundledHistory.days.filter(({ d }) => d < first) : [];
  if (!first || days.length === 0) return null;
  const months = new Set(days.map(({ d }) => d.slice(0, 7)));
  return {
    days,
    assets: [],
    plan: null,
    subPlans: null,
    notes: bundledHistory.notes?.filter(({ d }) => d < first) ?? [],
    report: bundledHistory.report?.filter(({ month }) => months.has(String(month))) ?? [],
  };
}

/**
 * Imports older days from the portfolio history that a special build of the app can include: those before the diary's
 * first imported day. This is done once for each version of the app. If the history can't be read, the next start tries
 * again. The ordinary build includes no history.
 */
async function importOlderDays(doc: Diary): Promise<void> {
  if (doc.days.length === 0 || doc.settings.preloadSeen === state.version) return;
  let bundledHistory: ImportResult | null;
  try {
    bundledHistory = await readBundledPortfolioHistory();
  } catch {
    return;
  }
  if (engine.get() !== doc) return;
  doc.settings.preloadSeen = state.version;
  const older = bundledHistory && selectOlderPart(doc, bundledHistory);
  if (older) {
    engine.applyImport(older);
    state.firstRunToast = T('Добавлена прошлая отчётность: {a} — {b} ({n} дн.)', {
      ...formatSpan(older.days),
      n: older.days.length,
    });
  }
  saveDiaryLater();
}

export async function importBundledHistoryOrMigrate(): Promise<void> {
  const doc = engine.get();
  if (!doc || (doc.pfId && doc.pfId !== 'main')) return;
  if (!doc.needsReimport && !(isDiaryEmptyExceptNotes(doc) && !isBundledPortfolioHistoryImported())) {
    await importOlderDays(doc);
    return;
  }
  const bundledHistory = await tryReadBundledPortfolioHistory();
  if (engine.get() !== doc) return;
  const reimport = doc.needsReimport;
  if (bundledHistory) importHistory(bundledHistory);
  else if (reimport) migrateOpenDiaryFromFirstVersion(doc);
  else return;
  if (bundledHistory && !reimport) {
    doc.settings.preloadSeen = state.version;
    doc.settings.setup = 'done';
    state.firstRunToast = T(IMPORTED_MESSAGE, formatSpan(bundledHistory.days));
  }
  saveDiaryLater();
}

/**
 * Imports the diary history that is included in this build of the app. Called when the user clicks the import button on
 * the empty overview. Returns false if the build includes no history, or if the diary couldn't be saved.
 */
export async function importBundledHistory(): Promise<boolean> {
  const bundledHistory = await tryReadBundledPortfolioHistory();
  if (!bundledHistory) {
    toast(T('В приложении нет встроенных данных'), 'err');
    return false;
  }
  importHistory(bundledHistory);
  for (const id of Object.keys(state.prices)) delete state.prices[id];
  const written = loop.afterDataChange();
  goToPage('overview');
  if (!(await written)) return false;
  toast(T(IMPORTED_MESSAGE, formatSpan(bundledHistory.days)), 'ok', 4200);
  return true;
}

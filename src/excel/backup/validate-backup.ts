/**
 * Checks a backup before it is restored. An invalid open portfolio rejects the whole backup; other invalid portfolios
 * are only marked as damaged.
 */
import { getPaletteColor } from '../../diary/document/categories';
import { DEFAULT_PORTFOLIO_ID } from '../../diary/registry/portfolio-registry';
import type { Diary } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { GREY } from '../../foundation/pictures/colors';
import { runSynchronously, type SliceableWork } from '../../foundation/time/time-slicing';
import { isRecord, arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { isValidDiary } from './diary-schema';

export interface BackedUpPortfolio {
  id: unknown;
  name: string | undefined;
  /** The portfolio's diary. Null if it is damaged, or if an earlier portfolio in the backup has the same id. */
  db: Diary | null;
}

export interface ValidatedBackup {
  /** The portfolio that was open when the backup was made. */
  db: Diary;
  others: BackedUpPortfolio[];
}

function withValidColor<Item extends { color: string }>(item: Item, defaultColor: string): Item {
  return typeof item.color === 'string' && /^#[\da-f]+$/i.test(item.color) ? item : { ...item, color: defaultColor };
}

/**
 * Returns a copy of the diary with invalid colours replaced, and without the server address of the device that made the
 * backup.
 */
function sanitizeDiary(doc: Diary): Diary {
  const settings = { ...doc.settings };
  delete settings.server;
  return {
    ...doc,
    settings,
    assets: doc.assets.map((asset) => withValidColor(asset, GREY)),
    categories: doc.categories?.map((category, place) => withValidColor(category, getPaletteColor(place))),
  };
}

/** Reads a portfolio of a backup. Its entry either has the diary in `db` or is the diary itself. */
function readBackedUpPortfolio(entry: unknown): BackedUpPortfolio {
  const one = recordOrEmpty(entry);
  const doc = one['db'] ?? one;
  const { pfId, settings } = recordOrEmpty(doc);
  const names = [one['name'], isRecord(settings) && settings.portfolioName];
  const id = one['id'] ?? pfId;
  return {
    id,
    name: names.find((name): name is string => typeof name === 'string' && name !== ''),
    db: isValidDiary(doc) && typeof (id ?? '') === 'string' ? sanitizeDiary(doc) : null,
  };
}

/**
 * Marks a portfolio as damaged if an earlier one in the backup has the same id, because only one of them can be
 * restored. `db` is the diary of the open portfolio, which counts as the first.
 */
function rejectDuplicateIds(db: Diary, others: readonly BackedUpPortfolio[]): BackedUpPortfolio[] {
  const taken = new Set<unknown>([db.pfId ?? DEFAULT_PORTFOLIO_ID]);
  return others.map((one) => {
    if (!one.db || taken.has(one.id ?? DEFAULT_PORTFOLIO_ID)) return { ...one, db: null };
    taken.add(one.id ?? DEFAULT_PORTFOLIO_ID);
    return one;
  });
}

/**
 * Accepts a backup object or a single diary. Throws when the open portfolio is invalid; other invalid portfolios are
 * only marked as damaged.
 */
export function* validateBackupInSteps(backupData: unknown): SliceableWork<ValidatedBackup> {
  const copy = recordOrEmpty(backupData);
  const db = copy['db'] ?? copy;
  if (!isValidDiary(db)) throw new Error(T('Неверный формат резервной копии'));
  const others: BackedUpPortfolio[] = [];
  for (const one of arrayOrEmpty(copy['portfolios'])) {
    yield;
    others.push(readBackedUpPortfolio(one));
  }
  return { db: sanitizeDiary(db), others: rejectDuplicateIds(db, others) };
}

export function validateBackup(backupData: unknown): ValidatedBackup {
  return runSynchronously(validateBackupInSteps(backupData));
}

/** A copy comes from outside: it is looked through before anything of it is written. */
import { getPaletteColor } from '../../diary/document/categories';
import { DEFAULT_PORTFOLIO_ID } from '../../diary/registry/portfolio-registry';
import type { Diary } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { GREY } from '../../foundation/pictures/colors';
import { runWithoutPauses, type SliceableWork } from '../../foundation/time/time-slicing';
import { isRecord, arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { isValidDiary } from './diary-schema';

export interface BackedUpPortfolio {
  id: unknown;
  name: string | undefined;
  /** Null when it is damaged. */
  db: Diary | null;
}

export interface ValidatedBackup {
  /** The portfolio that was open. */
  db: Diary;
  others: BackedUpPortfolio[];
}

function colored<Item extends { color: string }>(item: Item, usual: string): Item {
  return typeof item.color === 'string' && /^#[\da-f]+$/i.test(item.color) ? item : { ...item, color: usual };
}

/** Without what may not enter: colours that are none, and the other device's server and id. The given one stays as it is. */
function cleaned(doc: Diary): Diary {
  const settings = { ...doc.settings };
  delete settings.server;
  return {
    ...doc,
    settings,
    assets: doc.assets.map((asset) => colored(asset, GREY)),
    categories: doc.categories?.map((category, place) => colored(category, getPaletteColor(place))),
  };
}

/** An entry without a document of its own is the document itself. */
function copied(entry: unknown): BackedUpPortfolio {
  const one = recordOrEmpty(entry);
  const doc = one['db'] ?? one;
  const { pfId, settings } = recordOrEmpty(doc);
  const names = [one['name'], isRecord(settings) && settings.portfolioName];
  const id = one['id'] ?? pfId;
  return {
    id,
    name: names.find((name): name is string => typeof name === 'string' && name !== ''),
    db: isValidDiary(doc) && typeof (id ?? '') === 'string' ? cleaned(doc) : null,
  };
}

/** Of two portfolios with one id only the first can be restored. */
function distinct(db: Diary, others: readonly BackedUpPortfolio[]): BackedUpPortfolio[] {
  const taken = new Set<unknown>([db.pfId ?? DEFAULT_PORTFOLIO_ID]);
  return others.map((one) => {
    if (!one.db || taken.has(one.id ?? DEFAULT_PORTFOLIO_ID)) return { ...one, db: null };
    taken.add(one.id ?? DEFAULT_PORTFOLIO_ID);
    return one;
  });
}

/** Takes a backup object or a bare diary. A damaged portfolio beside the open one doesn't spoil the rest. */
export function* validateBackupInSteps(given: unknown): SliceableWork<ValidatedBackup> {
  const copy = recordOrEmpty(given);
  const db = copy['db'] ?? copy;
  if (!isValidDiary(db)) throw new Error(T('Неверный формат резервной копии'));
  const others: BackedUpPortfolio[] = [];
  for (const one of arrayOrEmpty(copy['portfolios'])) {
    yield;
    others.push(copied(one));
  }
  return { db: cleaned(db), others: distinct(db, others) };
}

export function validateBackup(given: unknown): ValidatedBackup {
  return runWithoutPauses(validateBackupInSteps(given));
}

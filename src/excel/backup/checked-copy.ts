/** A copy comes from outside: it is looked through before anything of it is written. */
import { colorAt } from '../../diary/document/categories';
import { FIRST_PORTFOLIO } from '../../diary/registry/registry';
import type { Diary } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { GREY } from '../../foundation/pictures/colors';
import { atOnce, type Steps } from '../../foundation/time/slices';
import { isRecord, listOr, recordOr } from '../../foundation/untrusted';
import { isSoundDiary } from './shapes';

export interface Copied {
  id: unknown;
  name: string | undefined;
  /** Null when it is damaged. */
  db: Diary | null;
}

export interface CheckedCopy {
  /** The portfolio that was open. */
  db: Diary;
  others: Copied[];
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
    categories: doc.categories?.map((category, place) => colored(category, colorAt(place))),
  };
}

/** An entry without a document of its own is the document itself. */
function copied(entry: unknown): Copied {
  const one = recordOr(entry);
  const doc = one['db'] ?? one;
  const { pfId, settings } = recordOr(doc);
  const names = [one['name'], isRecord(settings) && settings.portfolioName];
  const id = one['id'] ?? pfId;
  return {
    id,
    name: names.find((name): name is string => typeof name === 'string' && name !== ''),
    db: isSoundDiary(doc) && typeof (id ?? '') === 'string' ? cleaned(doc) : null,
  };
}

/** Of two portfolios with one id only the first can be restored. */
function distinct(db: Diary, others: readonly Copied[]): Copied[] {
  const taken = new Set<unknown>([db.pfId ?? FIRST_PORTFOLIO]);
  return others.map((one) => {
    if (!one.db || taken.has(one.id ?? FIRST_PORTFOLIO)) return { ...one, db: null };
    taken.add(one.id ?? FIRST_PORTFOLIO);
    return one;
  });
}

/** Takes a backup object or a bare diary. A damaged portfolio beside the open one doesn't spoil the rest. */
export function* checking(given: unknown): Steps<CheckedCopy> {
  const copy = recordOr(given);
  const db = copy['db'] ?? copy;
  if (!isSoundDiary(db)) throw new Error(T('Неверный формат резервной копии'));
  const others: Copied[] = [];
  for (const one of listOr(copy['portfolios'])) {
    yield;
    others.push(copied(one));
  }
  return { db: cleaned(db), others: distinct(db, others) };
}

export function checkedCopy(given: unknown): CheckedCopy {
  return atOnce(checking(given));
}

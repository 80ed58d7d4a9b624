/**
 * Earlier versions store what they saw of a share last as if the market had closed at it, and no day tells the difference.
 * So a copy says whether its writer knows better. Of one that says nothing, the shares' closes that are new here are doubted:
 * the market is asked for them once more.
 */
import { isTv } from '../../diary/days/exchange-holdings';
import { doubt, isFinal, knownPrice } from '../../diary/days/known';
import type { Asset, DayRecord } from '../../diary/types';
import { isRecord, listOr } from '../../foundation/untrusted';
import { dayFrom } from './closed-days';
import { type Copy, entriesOf, type Entry, type Loose } from './copy';
import { isImported } from './user-data';

/** The closes that were doubted since the app began, by the revision of the copy that brought them. */
export type Doubted = Map<string, number>;

const daysOf = ({ days }: Loose): DayRecord[] => listOr(days).map(dayFrom);

function sharesIn({ assets }: Loose): string[] {
  const records = listOr(assets).filter(isRecord) as unknown as Asset[];
  return records.filter(isTv).map(({ id }) => id);
}

/** Each close is doubted once: two versions that look it up apart mustn't go on correcting each other. */
function withDoubtedDays({ id, db }: Entry, here: Loose, rev: number, doubted: Doubted): Loose {
  const shares = sharesIn(db);
  const known = new Map(daysOf(here).map((day) => [day.d, day]));
  let isNew = false;
  const days = daysOf(db);
  for (const day of shares.length > 0 ? days : []) {
    const ours = known.get(day.d);
    for (const share of isImported(day) ? [] : shares) {
      const isKnown = ours && isFinal(ours, share) && knownPrice(ours, share)?.p === knownPrice(day, share)?.p;
      const close = [id, day.d, share].join();
      if (!isFinal(day, share) || isKnown || (doubted.get(close) ?? rev) < rev) continue;
      doubt(day, share);
      doubted.set(close, rev);
      isNew = true;
    }
  }
  return isNew ? { ...db, days } : db;
}

/** The copy itself stays as it is. */
export function withDoubts(copy: Copy & { closes?: unknown }, here: () => Copy, rev: number, doubted: Doubted): Copy {
  if (copy.closes) return copy;
  const own = new Map(entriesOf(here()).map(({ id, db }) => [id, db]));
  const entries = entriesOf(copy);
  const [db, ...others] = entries.map((one) => withDoubtedDays(one, own.get(one.id) ?? {}, rev, doubted));
  if ([db, ...others].every((one, place) => one === entries[place]?.db)) return copy;
  const portfolios = others.map((one, place) => ({ ...entries[place + 1], db: one }));
  return { ...copy, db, ...(portfolios.length > 0 && { portfolios }) } as unknown as Copy;
}

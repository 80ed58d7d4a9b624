/** The link of a portfolio to its account, and what it says about the next reading. */
import { catAlias } from '../../diary/document/categories';
import { engine } from '../../diary/engine';
import type { ApiLink, Diary, Ms, Op } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { hasHistory } from './chains';
import { catOf, isWallet, retired } from './exchanges';
import { positive } from './fields';

/** The version of the whole-history reading: a link that an earlier one has read is read once more. */
export const HIST: Readonly<Record<string, number>> = { binance: 6 };
const FIRST_HIST = 2;
/** Since it, coins from before their market don't stand at today's price. */
const ADDRESS_HIST = 3;
/** From this version on, a reading signs what it made up, and the ids of what it takes stay as they are. */
export const SIGNED_HIST = 4;

/** A deposit is credited hours after its moment. */
export const LOOK_BACK = 2 * DAY;

/** What has been on its way for longer won't come any more. */
export const LONGEST_TRANSIT = 30 * DAY;

export function isApi(db: Diary | null | undefined = engine.get()): boolean {
  return db?.settings.pfKind === 'api';
}

export function link(db: Diary | null | undefined = engine.get()): ApiLink | null {
  return (isApi(db) && db?.api) || null;
}

/** By the name that the category has now. */
export function homeCat(of: ApiLink | null = link()): string | null {
  const doc = engine.get();
  return of && doc ? catAlias(doc, catOf(of)) : null;
}

export function histVersion(of: ApiLink | null = link()): number {
  if (isWallet(of)) return hasHistory(of?.chain) ? ADDRESS_HIST : FIRST_HIST;
  return positive(HIST[of?.ex ?? '']) || FIRST_HIST;
}

export function needsHistory(of: ApiLink | null = link()): boolean {
  return of !== null && !retired(of.ex) && (!of.since || positive(of.hist) < histVersion(of));
}

/** No event of the account: a whole-history reading made it up, to explain the balances. */
export function isInferred({ api }: Op): boolean {
  return api === 'open' || api === 'gap' || api === 'gapout';
}

/** Two devices read the whole history at about the same time, and what both made up now counts twice. */
export function mixed(db: Diary | null | undefined = engine.get(), of: ApiLink | null = link(db)): boolean {
  if (!db || !of?.since || isWallet(of) || positive(of.hist) < SIGNED_HIST) return false;
  return db.ops.some((op) => isInferred(op) && op.run !== of.since);
}

/** From when an ordinary reading looks for events; 0 before the first whole one. */
export function readsFrom({ since, lastOk }: ApiLink): Ms {
  const whole = positive(since);
  return whole && Math.max(whole, positive(lastOk)) - LOOK_BACK;
}

/** The link of a portfolio to its account, and what it says about the next reading. */
import { catAlias } from '../../diary/document/categories';
import { engine } from '../../diary/engine';
import type { AccountLink, Diary, EpochMilliseconds, Operation } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { hasHistory } from './chains';
import { catOf, isWallet, retired } from './exchanges';
import { parseNonNegativeNumber } from './parse-fields';

/** The version of the whole-history reading: a link that an earlier one has read is read once more. */
export const HIST: Readonly<Record<string, number>> = { binance: 6 };
const FIRST_HIST = 2;
/** Since it, coins from before their market don't stand at today's price. */
const ADDRESS_HIST = 3;
/** From this version on, a reading signs what it made up, and the ids of what it takes stay as they are. */
export const SIGNED_HISTORY_VERSION = 4;

/** A deposit is credited hours after its moment. */
export const DEPOSIT_LOOKBACK = 2 * DAY;

/** What has been on its way for longer won't come any more. */
export const MAX_TRANSIT_TIME = 30 * DAY;

export function isApi(db: Diary | null | undefined = engine.get()): boolean {
  return db?.settings.pfKind === 'api';
}

export function link(db: Diary | null | undefined = engine.get()): AccountLink | null {
  return (isApi(db) && db?.api) || null;
}

/** By the name that the category has now. */
export function homeCat(of: AccountLink | null = link()): string | null {
  const doc = engine.get();
  return of && doc ? catAlias(doc, catOf(of)) : null;
}

export function histVersion(of: AccountLink | null = link()): number {
  if (isWallet(of)) return hasHistory(of?.chain) ? ADDRESS_HIST : FIRST_HIST;
  return parseNonNegativeNumber(HIST[of?.ex ?? '']) || FIRST_HIST;
}

export function needsHistory(of: AccountLink | null = link()): boolean {
  return of !== null && !retired(of.ex) && (!of.since || parseNonNegativeNumber(of.hist) < histVersion(of));
}

/** No event of the account: a whole-history reading made it up, to explain the balances. */
export function isInferred({ api }: Operation): boolean {
  return api === 'open' || api === 'gap' || api === 'gapout';
}

/** Two devices read the whole history at about the same time, and what both made up now counts twice. */
export function mixed(db: Diary | null | undefined = engine.get(), of: AccountLink | null = link(db)): boolean {
  if (!db || !of?.since || isWallet(of) || parseNonNegativeNumber(of.hist) < SIGNED_HISTORY_VERSION) return false;
  return db.ops.some((op) => isInferred(op) && op.run !== of.since);
}

/** From when an ordinary reading looks for events; 0 before the first whole one. */
export function getReadingStart({ since, lastOk }: AccountLink): EpochMilliseconds {
  const whole = parseNonNegativeNumber(since);
  return whole && Math.max(whole, parseNonNegativeNumber(lastOk)) - DEPOSIT_LOOKBACK;
}

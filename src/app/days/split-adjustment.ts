/**
 * A share's candles are all in today's units. A diary may count in those of the day of the purchase: five shares at
 * 1150 $, which a split has made fifty at 115 $ since. Its past closes are then in these as well.
 */
import { getKnownPrice } from '../../diary/days/merge-day-records';
import { AFTER_ALL_DAYS } from '../../diary/document/diary-index';
import type { EnteredSplit } from '../../diary/document/share-splits';
import { engine } from '../../diary/engine';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import type { Day, Operation } from '../../diary/types';
import { diffDays } from '../../foundation/time/days';
import { splitFactorSince as unitsOfMarket } from '../../market/archive/splits';
import type { ShareSplit } from '../../market/types';

/** How many of today's units one unit of a day is. */
export function splitFactorSinceDay(splits: readonly ShareSplit[], day: Day): number {
  return unitsOfMarket(splits, Date.parse(day));
}

interface Priced {
  d: Day;
  price: number;
}

/** The operation that last said what the share cost; in a sum, to one of its portfolios. */
export function findLastOperationPrice(id: string, day: Day, pf?: string): Priced | null {
  let latest: Operation | null = null;
  for (const op of engine.get()?.ops ?? []) {
    if (op.asset !== id || (pf && op.pf !== pf) || !(Number(op.price) > 0) || op.d > day) continue;
    if (!latest || op.d > latest.d || (op.d === latest.d && op.t >= latest.t)) latest = op;
  }
  return latest?.price ? { d: latest.d, price: latest.price } : null;
}

/** So far from the market's day may somebody have put a split in. */
const ASIDE = 60;

const isSame = ([t, ratio]: ShareSplit, { d, times }: EnteredSplit): boolean =>
  Math.abs(times / ratio - 1) < 0.01 && Math.abs(diffDays(d, new Date(t).toISOString().slice(0, 10))) < ASIDE;

export interface SplitAdjustment {
  /** How many of today's units one of a day is in the diary. */
  enteredFactor: number;
  /** How many more it is by splits that nobody has put in: whether the diary counts by these, only its prices tell. */
  left: number;
  /** The archive may not know yet what the person does: then its price counts in whatever units that fits. */
  isConfirmed: boolean;
}

/** `splits`: as the archive knows them. Its prices are in today's units by these alone. */
export function getSplitAdjustment(id: string, splits: readonly ShareSplit[], day: Day): SplitAdjustment {
  const putIn = requireComputedDiary().index.units.getSplits(id);
  const known = putIn.filter((one) => splits.some((split) => isSame(split, one)));
  const left = splits.filter((split) => !putIn.some((one) => isSame(split, one)));
  return {
    enteredFactor: known.reduce((units, { d, times }) => (d > day ? units * times : units), 1),
    left: splitFactorSinceDay(left, day),
    isConfirmed: known.length === putIn.length,
  };
}

/** Of a gift nobody says what it cost: then the first close that the diary has, unless a split has told its units since. */
export function findReferencePrice(id: string, day: Day): Priced | null {
  const bought = findLastOperationPrice(id, day);
  if (bought || requireComputedDiary().index.units.getRatioBetween(id, day, AFTER_ALL_DAYS) !== 1) return bought;
  const closed = engine.get()?.days.find((one) => getKnownPrice(one, id));
  return closed && closed.d <= day ? { d: closed.d, price: getKnownPrice(closed, id)?.p ?? 0 } : null;
}

/** Whether a price fits its day's own units better than today's; `close` is that day's in today's. */
export function isUnadjustedPrice(price: number, close: number, units: number): boolean {
  const distance = (other: number): number => Math.abs(Math.log(price / other));
  return distance(close * units) < distance(close);
}

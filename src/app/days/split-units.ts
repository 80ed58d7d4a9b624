/**
 * A share's candles are all in today's units. A diary may count in those of the day of the purchase: five shares at
 * 1150 $, which a split has made fifty at 115 $ since. Its past closes are then in these as well.
 */
import { knownPrice } from '../../diary/days/known';
import { engine } from '../../diary/engine';
import type { Day, Op } from '../../diary/types';
import { unitsSince } from '../../market/archive/units';
import type { Split } from '../../market/types';

/** How many of today's units one unit of a day is. */
export function unitsOn(splits: readonly Split[], day: Day): number {
  return unitsSince(splits, Date.parse(day));
}

interface Priced {
  d: Day;
  price: number;
}

/** The operation that last said what the share cost. */
export function boughtBefore(id: string, day: Day): Priced | null {
  let latest: Op | null = null;
  for (const op of engine.get()?.ops ?? []) {
    if (op.asset !== id || !(Number(op.price) > 0) || op.d > day) continue;
    if (!latest || op.d > latest.d || (op.d === latest.d && op.t >= latest.t)) latest = op;
  }
  return latest?.price ? { d: latest.d, price: latest.price } : null;
}

/** Whoever lets a later split multiply what was held has counted in the units of before it until then. */
export function isSplitPutIn(id: string, day: Day): boolean {
  return engine.get()?.ops.some(({ asset, d, times }) => asset === id && d > day && Number(times) > 0) ?? false;
}

/** Of a gift nobody says what it cost: then the first close that the diary has, unless a split has told its units since. */
export function pricedBefore(id: string, day: Day): Priced | null {
  const bought = boughtBefore(id, day);
  if (bought || isSplitPutIn(id, day)) return bought;
  const closed = engine.get()?.days.find((one) => knownPrice(one, id));
  return closed && closed.d <= day ? { d: closed.d, price: knownPrice(closed, id)?.p ?? 0 } : null;
}

/** Whether a price fits its day's own units better than today's; `close` is that day's in today's. */
export function isInOwnUnits(price: number, close: number, units: number): boolean {
  const distance = (other: number): number => Math.abs(Math.log(price / other));
  return distance(close * units) < distance(close);
}

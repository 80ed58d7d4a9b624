/**
 * London, Johannesburg and Tel Aviv quote in hundredths of their money. Yahoo now and then tells single prices of them in the whole
 * one, or everything before some day: such a candle would make a day on which nearly all was lost, and the next one brought it back.
 */
import { DAY, SECOND } from '../../foundation/time/durations';
import { valueAtPath } from '../../foundation/type-guards';
import { num, text } from '../exchanges/adapters/adapter';
import type { CandleRow } from '../types';

const MIXED = new Set(['GBp', 'GBP', 'ZAc', 'ZAR', 'ILA', 'ILS']);
const PARTS = 100;
/** About so many times more or less no price is from one candle to the next, unless it counts in other units. */
const ABOUT = 3;

const isAbout = (ratio: number): boolean => ratio > PARTS / ABOUT && ratio < PARTS * ABOUT;

/** In the units of the price beside it. */
function beside(p: number, known: number): number {
  if (isAbout(known / p)) return p * PARTS;
  return isAbout(p / known) ? p / PARTS : p;
}

/** The price of now is in the units that the answer names; of years ago it says nothing. */
function lastKnown(meta: unknown, last: CandleRow): number {
  const [now, tradedAt] = ['regularMarketPrice', 'regularMarketTime'].map((name) => num(valueAtPath(meta, name)));
  return now && Math.abs((tradedAt ?? 0) * SECOND - last[0]) < 10 * DAY ? now : last[4];
}

/** `rows`: oldest first. */
export function normalizeMinorUnits(rows: CandleRow[], meta: unknown): CandleRow[] {
  const last = rows.at(-1);
  if (!last || !MIXED.has(text(valueAtPath(meta, 'currency')))) return rows;
  let known = lastKnown(meta, last);
  return rows
    .toReversed()
    .map(([t, open, high, low, close, volume]): CandleRow => {
      const [o = open, h = high, l = low, c = close] = [open, high, low, close].map((p) => beside(p, known));
      known = c;
      return [t, o, Math.max(o, h, l, c), Math.min(o, h, l, c), c, volume];
    })
    .toReversed();
}

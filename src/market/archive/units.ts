/** A share's split: so many units came of one, worth as much together. Its candles are all in today's units. */
import { OTHER_UNITS } from '../../diary/document/units';
import { HOUR } from '../../foundation/time/durations';
import type { Split } from '../types';

/** Before midnight in Greenwich, between the last trade in New York and the first one in Sydney. */
const EVE = 2 * HOUR;

/**
 * Whether a share's price is too far from a known one, or from a day's lowest and highest, for trading alone: it was
 * split between them, and one of the two counts in other units.
 */
export function isInOtherUnits(price: number, low: number, high = low): boolean {
  return price > high * OTHER_UNITS || price < low / OTHER_UNITS;
}

/** What was said of the share before this moment counts in old units. */
export function momentOfSplit([day]: Split): number {
  return day - EVE;
}

/** How many of today's units one unit of a moment is. */
export function unitsSince(splits: readonly Split[], at: number): number {
  return splits.reduce((units, split) => (momentOfSplit(split) > at ? units * split[1] : units), 1);
}

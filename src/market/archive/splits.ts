/** A share's split: so many units came of one, worth as much together. Its candles are all in today's units. */
import { MIN_SPLIT_RATIO } from '../../diary/document/share-splits';
import { HOUR } from '../../foundation/time/durations';
import type { ShareSplit } from '../types';

/** Before midnight in Greenwich, between the last trade in New York and the first one in Sydney. */
const EVE = 2 * HOUR;

/**
 * Whether a share's price is too far from a known one, or from a day's lowest and highest, for trading alone: it was
 * split between them, and one of the two counts in other units.
 */
export function isSplitSizedJump(price: number, low: number, high = low): boolean {
  return price > high * MIN_SPLIT_RATIO || price < low / MIN_SPLIT_RATIO;
}

const SMALL = 20;

/**
 * Whether the share itself was divided, and not its past prices alone. Sources list both as splits: when a company hands out shares of
 * another one, its older candles are divided by what the price fell by, as 1253:1000, and everybody holds as many shares as before.
 * That is a measured number. What companies decide on is a ratio of small whole numbers, as 3:2, 1:15 or 19:25, and of a few per cent
 * also one to a hundred: stock dividends as 103:100.
 */
export function isRealSplit([, ratio]: ShareSplit): boolean {
  const larger = Math.max(ratio, 1 / ratio);
  const mostParts = larger < 1.1 ? 100 : SMALL;
  for (let parts = 1; parts <= mostParts; parts++) {
    const others = larger * parts;
    if (Math.abs(others - Math.round(others)) < 1e-5) return true;
  }
  return false;
}

/** What was said of the share before this moment counts in old units. */
export function getSplitTime([day]: ShareSplit): number {
  return day - EVE;
}

/** How many of today's units one unit of a moment is. */
export function splitFactorSince(splits: readonly ShareSplit[], at: number): number {
  return splits.reduce((units, split) => (getSplitTime(split) > at ? units * split[1] : units), 1);
}

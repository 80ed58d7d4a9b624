/**
 * Recognises share splits and calculates with them. A price from before a split applies to an old share, which has
 * since become several new shares or a part of one. The candles in the archive are already adjusted to today's shares
 * by their source.
 */
import { MIN_SPLIT_RATIO } from '../../diary/document/share-splits';
import { HOUR } from '../../foundation/time/durations';
import type { ShareSplit } from '../types';

/**
 * A split takes effect this long before its day begins at midnight UTC. This is after the last trade in New York and
 * before the first one in Sydney.
 */
const TIME_BEFORE_MIDNIGHT = 2 * HOUR;

/**
 * Whether a price is too far from a known price, or from a day's low and high, to be explained by trading. Usually the
 * share was split in between, and only one of the two prices is adjusted for the split.
 */
export function isSplitSizedJump(price: number, knownLow: number, knownHigh = knownLow): boolean {
  return price > knownHigh * MIN_SPLIT_RATIO || price < knownLow / MIN_SPLIT_RATIO;
}

const MAX_RATIO_PART = 20;

/**
 * Whether a reported split has changed the number of shares. Data sources also report spin-offs as splits, with ratios
 * such as 1253:1000, although shareholders keep their old shares. A real split has a ratio of small whole numbers, such
 * as 3:2 or 19:25. A stock dividend of a few per cent, such as 103:100, also counts as a split.
 */
export function isSplitNotSpinOff([, ratio]: ShareSplit): boolean {
  const larger = Math.max(ratio, 1 / ratio);
  const mostParts = larger < 1.1 ? 100 : MAX_RATIO_PART;
  for (let parts = 1; parts <= mostParts; parts++) {
    const others = larger * parts;
    if (Math.abs(others - Math.round(others)) < 1e-5) return true;
  }
  return false;
}

/** Returns when a split takes effect. Prices from before that moment apply to the old shares. */
export function getSplitEffectiveTime([day]: ShareSplit): number {
  return day - TIME_BEFORE_MIDNIGHT;
}

/** Returns how many of today's shares one share of an earlier moment has become through splits. */
export function getShareCountMultiplierSince(splits: readonly ShareSplit[], moment: number): number {
  return splits.reduce((units, split) => (getSplitEffectiveTime(split) > moment ? units * split[1] : units), 1);
}

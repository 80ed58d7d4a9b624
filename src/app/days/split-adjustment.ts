/**
 * Determines whether a diary's quantities and prices of a stock are adjusted for a share split. Data sources adjust the
 * market's candles, but sometimes only a while after the split. The diary may still contain the figures from before the
 * split, for example five shares at $1150 instead of fifty at $115. Its past closing prices then aren't adjusted
 * either.
 */
import { getKnownPrice } from '../../diary/days/merge-day-records';
import { AFTER_ALL_DAYS } from '../../diary/document/diary-index';
import type { EnteredSplit } from '../../diary/document/share-splits';
import { engine } from '../../diary/engine';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import type { Day, Operation } from '../../diary/types';
import { countDaysBetween } from '../../foundation/time/days';
import { getShareCountMultiplierSince } from '../../market/archive/splits';
import type { ShareSplit } from '../../market/types';

/** By how much the splits since a day have multiplied the number of shares, for example 10 if each share became ten. */
export function getSplitFactorSinceDay(splits: readonly ShareSplit[], day: Day): number {
  return getShareCountMultiplierSince(splits, Date.parse(day));
}

interface DatedPrice {
  d: Day;
  price: number;
}

/**
 * The price in the asset's last operation on or before a day. Operations without a price are ignored. `portfolioId`
 * selects a single member of a combined portfolio.
 */
export function findLatestPriceInOperations(assetId: string, latestDay: Day, portfolioId?: string): DatedPrice | null {
  let latest: Operation | null = null;
  for (const op of engine.get()?.ops ?? []) {
    if (op.asset !== assetId || (portfolioId && op.pf !== portfolioId) || !(Number(op.price) > 0) || op.d > latestDay)
      continue;
    if (!latest || op.d > latest.d || (op.d === latest.d && op.t >= latest.t)) latest = op;
  }
  return latest?.price ? { d: latest.d, price: latest.price } : null;
}

/** How many days the date of a share split that the user entered may differ from the date in the market data. */
const MAX_DAYS_APART = 60;

const isSame = ([t, ratio]: ShareSplit, { d, times }: EnteredSplit): boolean =>
  Math.abs(times / ratio - 1) < 0.01 &&
  Math.abs(countDaysBetween(d, new Date(t).toISOString().slice(0, 10))) < MAX_DAYS_APART;

export interface SplitAdjustment {
  /**
   * By how much share splits since a given day have multiplied the number of shares. Only splits that the user has
   * entered and that the market data contains are counted.
   */
  enteredFactor: number;
  /**
   * By how much share splits since a given day have multiplied the number of shares. Only splits that the user hasn't
   * entered are counted. The diary's quantities may include these splits or not, which only a comparison of its prices
   * with the market's can show.
   */
  missingFactor: number;
  /**
   * Whether the market's prices are adjusted for all share splits that the user has entered. If not, it is uncertain
   * whether a price near a split is adjusted.
   */
  hasAllEnteredSplits: boolean;
}

/**
 * Returns by how much share splits have multiplied the number of an asset's shares since `day`. Splits that the user
 * has entered are counted separately from those that only the market data contain. Entered splits that the market data
 * don't contain aren't counted. `marketSplits` must be the splits that the candles' prices take into account.
 */
export function getSplitAdjustment(assetId: string, marketSplits: readonly ShareSplit[], day: Day): SplitAdjustment {
  const enteredSplits = requireComputedDiary().index.splits.getSplits(assetId);
  const known = enteredSplits.filter((one) => marketSplits.some((split) => isSame(split, one)));
  const missingSplits = marketSplits.filter((split) => !enteredSplits.some((one) => isSame(split, one)));
  return {
    enteredFactor: known.reduce((units, { d, times }) => (d > day ? units * times : units), 1),
    missingFactor: getSplitFactorSinceDay(missingSplits, day),
    hasAllEnteredSplits: known.length === enteredSplits.length,
  };
}

/**
 * Returns a price from the diary with the day of this price. The caller compares it with the market's price of that
 * day, to find out whether the diary's figures are adjusted for a share split. The latest price in the asset's
 * operations up to `day` is preferred. Without one, the first stored closing price is used, but only if it isn't later
 * than `day` and the user has entered no split since `day`. Otherwise returns null.
 */
export function findPriceForSplitCheck(assetId: string, day: Day): DatedPrice | null {
  const bought = findLatestPriceInOperations(assetId, day);
  if (bought || requireComputedDiary().index.splits.getRatioBetween(assetId, day, AFTER_ALL_DAYS) !== 1) return bought;
  const closed = engine.get()?.days.find((one) => getKnownPrice(one, assetId));
  return closed && closed.d <= day ? { d: closed.d, price: getKnownPrice(closed, assetId)?.p ?? 0 } : null;
}

/**
 * Whether a price of a past day is still the price of a share before a later split. This is the case if it is nearer to
 * the day's original closing price than to `adjustedClose`, which is the closing price after the adjustment for the
 * split.
 */
export function isPriceUnadjustedForSplit(price: number, adjustedClose: number, splitFactor: number): boolean {
  const distance = (other: number): number => Math.abs(Math.log(price / other));
  return distance(adjustedClose * splitFactor) < distance(adjustedClose);
}

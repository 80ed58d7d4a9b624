/**
 * Determines whether a diary's quantities and prices of a stock are adjusted for a share split. Candles always are, but
 * a diary may still have the figures of the purchase: five shares at $1150, which a split has since turned into fifty
 * at $115. Its past closing prices then aren't adjusted either.
 */
import { getKnownPrice } from '../../diary/days/merge-day-records';
import { AFTER_ALL_DAYS } from '../../diary/document/diary-index';
import type { EnteredSplit } from '../../diary/document/share-splits';
import { engine } from '../../diary/engine';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import type { Day, Operation } from '../../diary/types';
import { diffDays } from '../../foundation/time/days';
import { getShareCountMultiplierSince as unitsOfMarket } from '../../market/archive/splits';
import type { ShareSplit } from '../../market/types';

/** By how much the splits since a day have multiplied the number of shares, for example 10 if each share became ten. */
export function getSplitFactorSinceDay(splits: readonly ShareSplit[], day: Day): number {
  return unitsOfMarket(splits, Date.parse(day));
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
  Math.abs(times / ratio - 1) < 0.01 && Math.abs(diffDays(d, new Date(t).toISOString().slice(0, 10))) < MAX_DAYS_APART;

export interface SplitAdjustment {
  /**
   * By how much share splits since a given day have multiplied the number of shares. Only splits that the user has
   * entered and that the market data contains are counted.
   */
  enteredFactor: number;
  /**
   * By how much the share splits that the user hasn't entered have multiplied the number of shares since a given day.
   * Only the diary's prices show whether its quantities take these splits into account.
   */
  missingFactor: number;
  /**
   * Whether the market's prices are adjusted for all share splits that the user has entered. If not, it is uncertain
   * whether a price near a split is adjusted.
   */
  hasAllEnteredSplits: boolean;
}

/**
 * Compares the splits in the diary with those in the market data. `marketSplits` must be the splits that the candles'
 * prices take into account.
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
 * The price that is compared with the market's, to find out whether the diary's figures are adjusted for a share split.
 * This is the price in the asset's last operation up to `day` that has one. If there is none, for example after a gift,
 * it is the first stored closing price, unless that is from a later day or the user has entered a split since `day`.
 * Null if neither exists.
 */
export function findPriceForSplitCheck(assetId: string, day: Day): DatedPrice | null {
  const bought = findLatestPriceInOperations(assetId, day);
  if (bought || requireComputedDiary().index.splits.getRatioBetween(assetId, day, AFTER_ALL_DAYS) !== 1) return bought;
  const closed = engine.get()?.days.find((one) => getKnownPrice(one, assetId));
  return closed && closed.d <= day ? { d: closed.d, price: getKnownPrice(closed, assetId)?.p ?? 0 } : null;
}

/**
 * Whether a price of a past day isn't adjusted for a later share split. `adjustedClose` is the market's closing price
 * of that day after the adjustment. The price is compared with it and with the original closing price, and the nearer
 * one decides.
 */
export function isPriceUnadjustedForSplit(price: number, adjustedClose: number, splitFactor: number): boolean {
  const distance = (other: number): number => Math.abs(Math.log(price / other));
  return distance(adjustedClose * splitFactor) < distance(adjustedClose);
}

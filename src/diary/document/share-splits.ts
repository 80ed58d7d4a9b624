/**
 * Adjusts prices and quantities of shares for share splits. The diary stores them as they were on their own day.
 * Code that uses the price or quantity of another day has to adjust it. Data sources don't say whether a quote near a
 * split is for an old or a new share: `correctQuoteNearSplit` in `../days/price-on-day.ts` finds this out.
 * `../staking/stake-splits.ts` adjusts stakes, and `app/days/split-adjustment.ts` handles splits that the user hasn't
 * entered yet.
 */
import { addDays } from '../../foundation/time/days';
import type { Day, Operation, Stake } from '../types';
import type { DayPrice } from './interpolate-price';

/**
 * A market may start to quote the price of a new share up to this many days before or after the recorded day of a
 * split, because weekends and holidays may lie in between.
 */
export const SPLIT_TOLERANCE_DAYS = 4;

/**
 * A price that changes by at least this ratio within a few days may have changed because of a split. A smaller change
 * is taken for ordinary trading. The smallest usual split makes five shares of four, which is a ratio of 1.25.
 */
export const MIN_SPLIT_RATIO = 1.2;

export interface EnteredSplit {
  d: Day;
  /** How many new units each old unit has become. */
  times: number;
}

/** The share splits that the user has entered, by asset id. */
export class EnteredSplits {
  private readonly splits = new Map<string, EnteredSplit[]>();
  private readonly ops: readonly Operation[];

  constructor(ops: readonly Operation[]) {
    this.ops = ops.filter(
      ({ type, times: ratio }) => type === 'adjust' && Number(ratio) > 0 && Number(ratio) < Infinity,
    );
    for (const { asset, d, times: ratio } of this.ops) this.add(asset ?? '', d, Number(ratio));
  }

  private add(assetId: string, d: Day, ratio: number): void {
    const known = this.splits.get(assetId);
    if (!known) this.splits.set(assetId, [{ d, times: ratio }]);
    // Several members of a combined portfolio may contain the same split, which is added only once.
    else if (known.every((one) => one.d !== d)) known.push({ d, times: ratio });
  }

  hasSplit(assetId: string): boolean {
    return this.splits.has(assetId);
  }

  getSplits(assetId: string): readonly EnteredSplit[] {
    return this.splits.get(assetId) ?? [];
  }

  /**
   * Returns how many units on day `to` correspond to one unit on day `from`, because of the share splits between the
   * two days.
   */
  getRatioBetween(assetId: string, from: Day, to: Day): number {
    let units = 1;
    for (const { d, times: ratio } of this.getSplits(assetId)) {
      if (from < d && d <= to) units *= ratio;
      else if (to < d && d <= from) units /= ratio;
    }
    return units;
  }

  /** Returns how many units one unit becomes through share splits within a few days of `day`, or 1 if there is none. */
  getRatioAround(assetId: string, day: Day): number {
    return this.hasSplit(assetId)
      ? this.getRatioBetween(assetId, addDays(day, -SPLIT_TOLERANCE_DAYS), addDays(day, SPLIT_TOLERANCE_DAYS))
      : 1;
  }

  /** Adjusts a share's price of one day for the share splits between that day and another day. */
  adjustPrice(assetId: string, { d, p }: DayPrice, day: Day): number {
    return p / this.getRatioBetween(assetId, d, day);
  }

  /**
   * How many units each staked unit has become through share splits since a day. In a combined portfolio only the
   * splits entered in the stake's own portfolio count.
   */
  getStakeRatioSince({ asset, pf }: Pick<Stake, 'asset' | 'pf'>, day: Day): number {
    const since = this.ops.filter((op) => op.asset === asset && op.pf === pf && op.d > day);
    return since.reduce((units, { times: ratio }) => units * Number(ratio), 1);
  }

  /**
   * Returns the splits for `JSON.stringify`. The resulting text is compared to find out whether the splits have changed
   * since the ledger was last calculated.
   */
  toJSON(): unknown {
    return [...this.splits];
  }
}

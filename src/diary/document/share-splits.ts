/**
 * A share's split changes what one unit is. Each price in the diary counts in the units of its own day, as each quantity does: whoever
 * takes one for another day asks here.
 */
import { addDays } from '../../foundation/time/days';
import type { Day, Operation, Stake } from '../types';
import type { DayPrice } from './interpolate-price';

/** A market may change its units as much before the day of a split, or after: weekends and holidays lie between. */
export const SPLIT_TOLERANCE_DAYS = 4;

/** The smallest split makes five shares of four: from a price to one so many times as high no trading leads in a few days. */
export const MIN_SPLIT_RATIO = 1.2;

export interface EnteredSplit {
  d: Day;
  /** So many units has each become. */
  times: number;
}

/** The splits that the person has put in, by asset. */
export class ShareSplits {
  private readonly splits = new Map<string, EnteredSplit[]>();
  private readonly ops: readonly Operation[];

  constructor(ops: readonly Operation[]) {
    this.ops = ops.filter(({ type, times }) => type === 'adjust' && Number(times) > 0 && Number(times) < Infinity);
    for (const { asset, d, times } of this.ops) this.add(asset ?? '', d, Number(times));
  }

  private add(id: string, d: Day, times: number): void {
    const known = this.splits.get(id);
    if (!known) this.splits.set(id, [{ d, times }]);
    // In a sum several portfolios tell of the same one.
    else if (known.every((one) => one.d !== d)) known.push({ d, times });
  }

  hasSplit(id: string): boolean {
    return this.splits.has(id);
  }

  getSplits(id: string): readonly EnteredSplit[] {
    return this.splits.get(id) ?? [];
  }

  /** How many units of the second day one of the first is. */
  getRatioBetween(id: string, from: Day, to: Day): number {
    let units = 1;
    for (const { d, times } of this.getSplits(id)) {
      if (from < d && d <= to) units *= times;
      else if (to < d && d <= from) units /= times;
    }
    return units;
  }

  /** In how many units of after the splits around a day one of before them has become. */
  getRatioAround(id: string, day: Day): number {
    return this.hasSplit(id)
      ? this.getRatioBetween(id, addDays(day, -SPLIT_TOLERANCE_DAYS), addDays(day, SPLIT_TOLERANCE_DAYS))
      : 1;
  }

  /** What a price of one day is in the units of another. */
  adjustPrice(id: string, { d, p }: DayPrice, day: Day): number {
    return p / this.getRatioBetween(id, d, day);
  }

  /** So many has each unit of a stake become since a day. In a sum each portfolio puts a split in for itself, or hasn't yet. */
  getStakeRatioSince({ asset, pf }: Pick<Stake, 'asset' | 'pf'>, day: Day): number {
    const since = this.ops.filter((op) => op.asset === asset && op.pf === pf && op.d > day);
    return since.reduce((units, { times }) => units * Number(times), 1);
  }

  /** All that tells one journal's units from another's. */
  toJSON(): unknown {
    return [...this.splits];
  }
}

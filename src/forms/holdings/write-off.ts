/** Removes units from the portfolio as a withdrawal, which doesn't affect the return. */
import { DiaryIndex } from '../../diary/document/diary-index';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { convertStakeToCurrentUnits } from '../../diary/staking/stake-splits';
import { calculateStakePlan } from '../../diary/staking/plan';
import { MIN_COVERAGE_OF_STAKE } from '../../diary/staking/stakes';
import type { NewOperation, Stake } from '../../diary/types';
import { getCurrentDay, getNextOperationTime, type ChangeContext } from './holdings-change';

/** The units of one asset in one category. They are negative for a debt. */
export interface CategoryHolding {
  cat: string;
  id: string;
  q: number;
}

export function hasNonZeroUnits({ q }: CategoryHolding): boolean {
  return Math.abs(q) > UNIT_EPSILON;
}

/**
 * Creates operations that withdraw the holdings. A debt is corrected to zero. If the price is unknown, the operation
 * has none, and the ledger uses the last price that it knows.
 */
export function createWriteOffWithdrawals(
  context: ChangeContext,
  holdings: readonly CategoryHolding[],
  note: string,
): NewOperation[] {
  const moment = getNextOperationTime(context);
  return holdings.map(({ cat, id, q }) => {
    const price = context.price(id);
    const op = { ...moment, asset: id, cat, ...(price > 0 && { price }), note };
    return q > 0 ? { ...op, type: 'withdraw', qty: q } : { ...op, type: 'adjust', value: 0, asFlow: true };
  });
}

/**
 * Finds the stakes of an asset for which too few units remain after a withdrawal. Otherwise they would earn rewards on
 * units that don't exist. The largest stakes keep their units, so that a small withdrawal doesn't end them all. Returns
 * copies of the stakes that end, with today as their last day. The diary isn't changed here.
 */
export function listStakesEndedByMissingUnits(
  context: ChangeContext,
  assetId: string,
  remainingUnits: number,
): Stake[] {
  const today = getCurrentDay(context);
  const { splits: units } = new DiaryIndex(context.doc);
  const runningStakes = context.doc.stakes
    .filter((stake) => stake.asset === assetId)
    .map((stake) => ({ stake, plan: calculateStakePlan(convertStakeToCurrentUnits(stake, units), today) }))
    .filter(({ plan }) => plan.status !== 'ended')
    .toSorted((a, b) => b.plan.principal - a.plan.principal);
  // The stake ends at the time of the withdrawal. If the user deletes the withdrawal, the app finds the stake by this
  // time and restores it.
  const { t: endedAt } = getNextOperationTime(context);
  let unstakedUnits = remainingUnits;
  return runningStakes.flatMap(({ stake, plan: { principal } }) => {
    if (unstakedUnits <= UNIT_EPSILON || unstakedUnits < principal * MIN_COVERAGE_OF_STAKE)
      return { ...stake, ended: today, endedAt };
    unstakedUnits -= principal;
    return [];
  });
}

/** Removes units from the portfolio as a withdrawal, which doesn't affect the return. */
import { DiaryIndex } from '../../diary/document/diary-index';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { convertStakeToCurrentUnits } from '../../diary/staking/stake-splits';
import { calculateStakePlan } from '../../diary/staking/plan';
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
 * If fewer units of an asset remain than its stakes need, returns copies of all its stakes that haven't ended yet, with
 * today as their last day. Otherwise they would earn rewards on units that don't exist. Returns an empty list if enough
 * units remain. The diary isn't changed here.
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
    .filter(({ plan }) => plan.status !== 'ended');
  const stakedUnits = runningStakes.reduce((sum, { plan }) => sum + plan.principal, 0);
  if (remainingUnits > UNIT_EPSILON && remainingUnits >= stakedUnits - 1e-9) return [];
  // The stake ends at the time of the withdrawal. If the user deletes the withdrawal, the app finds the stake by this
  // time and restores it.
  const { t: endedAt } = getNextOperationTime(context);
  return runningStakes.map(({ stake }) => ({ ...stake, ended: today, endedAt }));
}

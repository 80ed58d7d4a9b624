/** Reads stakes and free units from the diary for the staking screens. */
import { engine } from '../../diary/engine';
import { MIN_COVERAGE_OF_STAKE } from '../../diary/staking/stakes';
import type { Operation, Stake, StakePlan } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { getToday } from '../../foundation/time/days';

const cachedPlans = new WeakMap<Stake, { key: string; plan: StakePlan }>();

/**
 * Returns the stake's rewards and status up to today. They are cached, because a stake may have years of daily payouts.
 */
export function getStakeRewardsAndStatus(stake: Stake): StakePlan {
  const key = getToday() + JSON.stringify(stake);
  const cached = cachedPlans.get(stake);
  if (cached?.key === key) return cached.plan;
  const plan = engine.stakePlan(stake);
  cachedPlans.set(stake, { key, plan });
  return plan;
}

/** Returns the stakes that haven't ended, of one asset or of all. */
export function listCurrentStakes(assetId?: string): Stake[] {
  return engine.stakes(assetId).filter((stake) => getStakeRewardsAndStatus(stake).status !== 'ended');
}

/** Returns the units of an asset that aren't staked. The units of the stake `exceptStakeId` count as free. */
export function getUnstakedUnits(assetId: string, exceptStakeId?: string): number {
  if (!assetId) return 0;
  const otherStakes = listCurrentStakes(assetId).filter(({ id }) => id !== exceptStakeId);
  return Math.max(
    0,
    (engine.qtyNow()[assetId] ?? 0) - sum(otherStakes, (stake) => getStakeRewardsAndStatus(stake).principal),
  );
}

/**
 * Returns the operation that removed the last units of a running stake from the portfolio. Returns null if the stake
 * has ended, or if no operation has removed its units.
 */
export function findOperationEmptyingRunningStake(stake: Stake): Operation | null {
  return getStakeRewardsAndStatus(stake).status === 'ended' ? null : engine.stakeGoneWith(stake);
}

export function isStakeLargerThanHoldings(stake: Stake): boolean {
  const { status, principal } = getStakeRewardsAndStatus(stake);
  return status !== 'ended' && getUnstakedUnits(stake.asset, stake.id) < principal * MIN_COVERAGE_OF_STAKE;
}

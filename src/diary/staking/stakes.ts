/**
 * Reads, stores and deletes the diary's stakes, adds up the staked units of an asset, and creates income operations for
 * the rewards.
 */
import {
  convertStakeToCurrentUnits,
  convertStakeToStoredUnits,
  type StakingContext,
  listStakesOfKnownAssets,
} from './stake-splits';
import { calculateStakePlan } from './plan';
import type { Day, Diary, EpochMilliseconds, Operation, Stake } from '../types';
import { createUniqueId } from '../../foundation/helpers';
import { addDays, getStartOfDay } from '../../foundation/time/days';

/**
 * If the portfolio has less than this part of the staked units, they count as missing. The part is less than 1, because
 * a fee may have been paid in the asset.
 */
export const MIN_COVERAGE_OF_STAKE = 0.99;

/** The stakes of the diary, or of one asset, in current units. */
export function listStakes({ doc, splits }: StakingContext, asset?: string | null): Stake[] {
  const wanted = asset ? doc.stakes.filter((stake) => stake.asset === asset) : doc.stakes;
  return wanted.map((one) => convertStakeToCurrentUnits(one, splits));
}

export function findStakeById({ doc, splits }: StakingContext, id: string): Stake | null {
  const stored = doc.stakes.find((one) => one.id === id);
  return stored ? convertStakeToCurrentUnits(stored, splits) : null;
}

/**
 * The category that receives a reward. Only the stakes of a combined portfolio name a category. For all others the
 * result is empty, and the reward belongs to the category of its asset.
 */
function getRewardCategory({ paidInto, cat = '' }: Stake, day: Day): Pick<Operation, 'cat'> {
  const into = paidInto?.[day] ?? cat;
  return into ? { cat: into } : {};
}

/**
 * The rewards of all stakes up to a day as income operations, in payout order for each stake. They are dated right
 * after midnight, before everything that the user entered for that day.
 */
export function createRewardOperations({ doc, splits }: StakingContext, untilDay: Day): Operation[] {
  return listStakesOfKnownAssets(doc).flatMap((stake) =>
    calculateStakePlan(convertStakeToCurrentUnits(stake, splits), untilDay)
      .pays.filter((pay) => pay.q > 0)
      .map((pay): Operation => ({
        id: `stk-${stake.id}-${pay.n}`,
        d: pay.d,
        t: getStartOfDay(pay.d) + 1,
        type: 'income',
        asset: stake.asset,
        // A split on the same day applies after the rewards.
        qty: pay.q / splits.getStakeRatioSince(stake, addDays(pay.d, -1)),
        ...getRewardCategory(stake, pay.d),
        stake: stake.id,
        ...(stake.pf && { pf: stake.pf }),
        ex: stake.ex || null,
        auto: true,
        gen: true,
      })),
  );
}

/**
 * The units of an asset in stakes that haven't ended (`q`), how many of these units can't be moved (`locked`), and the
 * number of these stakes (`n`).
 */
export function summarizeAssetStakes(
  context: StakingContext,
  assetId: string,
  today: Day,
): { q: number; locked: number; n: number } {
  const sum = { q: 0, locked: 0, n: 0 };
  for (const one of listStakes(context, assetId)) {
    const plan = calculateStakePlan(one, today);
    if (plan.status === 'ended') continue;
    sum.q += plan.principal;
    if (plan.status !== 'active') sum.locked += plan.principal;
    sum.n++;
  }
  return sum;
}

/**
 * Adds a stake to the diary, or replaces the stored one with the same id. Its rewards are added at the next rebuild.
 */
export function storeStake(
  { doc, splits }: StakingContext,
  stake: Stake | Omit<Stake, 'id'>,
  now: EpochMilliseconds,
): Stake {
  const one = 'id' in stake && stake.id ? stake : Object.assign(stake, { id: createUniqueId(), createdAt: now });
  const at = doc.stakes.findIndex(({ id }) => id === one.id);
  doc.stakes.splice(at < 0 ? doc.stakes.length : at, 1, convertStakeToStoredUnits(one, splits));
  return one;
}

export function deleteStake(doc: Diary, id: string): void {
  doc.stakes = doc.stakes.filter((one) => one.id !== id);
}

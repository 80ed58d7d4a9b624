/** What the screens of staking ask of the diary. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { Operation, Stake, StakePlan } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { dayNow } from '../../foundation/time/days';

/** A fee paid in the asset isn’t worth a word. */
const ENOUGH = 0.99;

const plans = new WeakMap<Stake, { key: string; plan: StakePlan }>();

/** Up to today. Years of daily payouts aren't counted again with every tick. */
export function getStakePlan(stake: Stake): StakePlan {
  const key = dayNow() + JSON.stringify(stake);
  const kept = plans.get(stake);
  if (kept?.key === key) return kept.plan;
  const plan = engine.stakePlan(stake);
  plans.set(stake, { key, plan });
  return plan;
}

/** The stakes that haven't ended, of one asset or of all. */
export function current(asset?: string): Stake[] {
  return engine.stakes(asset).filter((stake) => getStakePlan(stake).status !== 'ended');
}

/** In dollars; 0 when nobody knows. */
export function price(id: string): number {
  const asset = engine.asset(id);
  if (!asset) return 0;
  return asset.kind === 'cash' ? 1 : app.prices[id]?.p || engine.lastPrice(id) || 0;
}

/** The units that lie in no stake but, perhaps, this one. */
export function freeQty(asset: string, except?: string): number {
  if (!asset) return 0;
  const others = current(asset).filter(({ id }) => id !== except);
  return Math.max(0, (engine.qtyNow()[asset] ?? 0) - sum(others, (stake) => getStakePlan(stake).principal));
}

/** The operation after which nothing of a running stake is left in the portfolio. */
export function findDepletingOperation(stake: Stake): Operation | null {
  return getStakePlan(stake).status === 'ended' ? null : engine.stakeGoneWith(stake);
}

/** More units earn than there are. */
export function isUnderfunded(stake: Stake): boolean {
  const { status, principal } = getStakePlan(stake);
  return status !== 'ended' && freeQty(stake.asset, stake.id) < principal * ENOUGH;
}

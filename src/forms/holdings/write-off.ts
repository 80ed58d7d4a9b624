/** Units leave the portfolio as money taken out, so that the return stays as it is. */
import { DiaryIndex } from '../../diary/document/diary-index';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { adjustStakeForSplits } from '../../diary/staking/stake-splits';
import { stakePlan } from '../../diary/staking/plan';
import type { NewOperation, Stake } from '../../diary/types';
import { getChangeDay, getChangeTime, type ChangeContext } from './change';

/** Units of one asset in one category; below zero for a debt. */
export interface CategoryHolding {
  cat: string;
  id: string;
  q: number;
}

export function isAboveDust({ q }: CategoryHolding): boolean {
  return Math.abs(q) > UNIT_EPSILON;
}

/** A debt is corrected to zero. Without a price nothing is named: the ledger takes the last that it knows. */
export function writeOff(standing: ChangeContext, parts: readonly CategoryHolding[], note: string): NewOperation[] {
  const moment = getChangeTime(standing);
  return parts.map(({ cat, id, q }) => {
    const price = standing.price(id);
    const op = { ...moment, asset: id, cat, ...(price > 0 && { price }), note };
    return q > 0 ? { ...op, type: 'withdraw', qty: q } : { ...op, type: 'adjust', value: 0, asFlow: true };
  });
}

/** The running stakes of an asset, ended today, when fewer units stay than they need: else they would earn on nothing. */
export function endStakes(standing: ChangeContext, id: string, staying: number): Stake[] {
  const today = getChangeDay(standing);
  const { units } = new DiaryIndex(standing.doc);
  const running = standing.doc.stakes
    .filter((stake) => stake.asset === id)
    .map((stake) => ({ stake, plan: stakePlan(adjustStakeForSplits(stake, units), today) }))
    .filter(({ plan }) => plan.status !== 'ended');
  const needed = running.reduce((sum, { plan }) => sum + plan.principal, 0);
  if (staying > UNIT_EPSILON && staying >= needed - 1e-9) return [];
  // The moment of the operation that takes the units away: whoever takes that back has the stake back.
  const { t: endedAt } = getChangeTime(standing);
  return running.map(({ stake }) => ({ ...stake, ended: today, endedAt }));
}

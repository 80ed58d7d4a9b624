import { stakePlan } from './plan';
import type { Day, Diary, Ms, Op, Stake } from '../types';
import { uid } from '../../foundation/helpers';
import { dayStartMs } from '../../foundation/time/days';

export function stakes(doc: Diary, asset?: string | null): Stake[] {
  return asset ? doc.stakes.filter((stake) => stake.asset === asset) : doc.stakes;
}

export function stake(doc: Diary, id: string): Stake | null {
  return doc.stakes.find((one) => one.id === id) ?? null;
}

/** Those whose asset is in the diary: the others earn nothing and leave no records. */
export function liveStakes(doc: Diary): Stake[] {
  const known = new Set(doc.assets.map((asset) => asset.id));
  return doc.stakes.filter((one) => known.has(one.asset));
}

/**
 * The rewards of every stake up to a day as income operations, stake by stake, each in payout order.
 * They stand right after midnight, before anything that was typed for that day.
 */
export function stakeOps(doc: Diary, until: Day): Op[] {
  return liveStakes(doc).flatMap((one) =>
    stakePlan(one, until)
      .pays.filter((pay) => pay.q > 0)
      .map((pay): Op => ({
        id: `stk-${one.id}-${pay.n}`,
        d: pay.d,
        t: dayStartMs(pay.d) + 1,
        type: 'income',
        asset: one.asset,
        qty: pay.q,
        ...(one.paidInto?.[pay.d] && { cat: one.paidInto[pay.d] }),
        stake: one.id,
        ex: one.ex || null,
        auto: true,
        gen: true,
      })),
  );
}

/** What of an asset lies in stakes, how much of it can't be moved, and in how many of them. */
export function stakedQty(doc: Diary, asset: string, today: Day): { q: number; locked: number; n: number } {
  const sum = { q: 0, locked: 0, n: 0 };
  for (const one of stakes(doc, asset)) {
    const plan = stakePlan(one, today);
    if (plan.status === 'ended') continue;
    sum.q += plan.principal;
    if (plan.status !== 'active') sum.locked += plan.principal;
    sum.n++;
  }
  return sum;
}

/** Stores a stake; its rewards join the history with the next rebuild. */
export function putStake(doc: Diary, saved: Stake | Omit<Stake, 'id'>, now: Ms): Stake {
  if (!('id' in saved) || !saved.id) {
    const fresh = Object.assign(saved, { id: uid(), createdAt: now });
    doc.stakes.push(fresh);
    return fresh;
  }
  const at = doc.stakes.findIndex((one) => one.id === saved.id);
  if (at < 0) doc.stakes.push(saved);
  else doc.stakes[at] = saved;
  return saved;
}

export function dropStake(doc: Diary, id: string): void {
  doc.stakes = doc.stakes.filter((one) => one.id !== id);
}

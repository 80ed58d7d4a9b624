import { hhmm, momentOf } from '../document/moments';
import { adjustStakeForSplits, type StakingContext, listStakesWithAsset } from './stake-splits';
import { stakePlan } from './plan';
import type { Day, Diary, EpochMilliseconds, Stake, StakeChange, StakePlan } from '../types';
import { isoDate } from '../../foundation/time/days';

/** Records about stakes that the journal shows among the operations. The ledger doesn't use them. */
export interface StakeEndRecord {
  id: string;
  type: 'stake-end';
  d: Day;
  t: EpochMilliseconds;
  time: string;
  asset: string;
  /** The earning units at the end, including compounded rewards. */
  qty: number;
  deposit: number;
  earned: number;
  apr: number;
  term: number;
  start: Day;
  compound: boolean;
  payout: string;
  ex: string | null;
  stake: string;
  /** The number of payouts. */
  pays: number;
  /** Whether the stake was closed before its term was over. Also set when a flexible stake was stopped. */
  early: boolean;
  gen: true;
}

export interface StakeChangeRecord {
  id: string;
  type: 'stake-change';
  d: Day;
  t: EpochMilliseconds;
  time: string | null;
  asset: string;
  stake: string;
  ch: StakeChange['ch'];
  fix: boolean;
  auto: boolean;
  ex: string | null;
  gen: true;
}

function endedEarly(one: Stake, plan: StakePlan): boolean {
  return Boolean(one.ended && (!plan.termEnd || one.ended < plan.termEnd));
}

/** The day on which a stake ended, or null while it continues. */
export function stakeEndDay(one: Stake, plan: StakePlan): Day | null {
  if (plan.status !== 'ended') return null;
  return endedEarly(one, plan) ? (one.ended ?? null) : (plan.termEnd ?? one.ended ?? null);
}

/**
 * The time at which an end is shown. A term ends at the time of day at which the stake was entered. Stakes of earlier
 * versions have no times, so they get the time at which their end is first noticed.
 */
function endMoment(one: Stake, early: boolean, now: EpochMilliseconds): EpochMilliseconds {
  const moment = early ? one.endedAt : one.createdAt;
  if (moment && moment > 0) return moment;
  one.endSeenAt ||= now;
  return one.endSeenAt;
}

export function stakeEnds({ doc, units }: StakingContext, now: EpochMilliseconds): StakeEndRecord[] {
  const today = isoDate(new Date(now));
  const ends: StakeEndRecord[] = [];
  for (const one of listStakesWithAsset(doc)) {
    const plan = stakePlan(adjustStakeForSplits(one, units), today);
    const d = stakeEndDay(one, plan);
    if (!d) continue;
    const since = units.getStakeRatioSince(one, d);
    const early = endedEarly(one, plan);
    const time = hhmm(endMoment(one, early, now));
    ends.push({
      id: `stkend-${one.id}`,
      type: 'stake-end',
      d,
      t: momentOf(d, time),
      time,
      asset: one.asset,
      qty: plan.principal / since,
      deposit: adjustStakeForSplits(one, units).qty / since,
      earned: plan.earned / since,
      apr: one.apr,
      term: one.term,
      start: one.start,
      compound: Boolean(one.compound),
      payout: one.payout,
      ex: one.ex || null,
      stake: one.id,
      pays: plan.pays.length,
      early,
      gen: true,
    });
  }
  return ends;
}

export function stakeChanges(doc: Diary): StakeChangeRecord[] {
  return listStakesWithAsset(doc).flatMap((one) =>
    (one.log ?? []).flatMap((entry, i): StakeChangeRecord[] =>
      entry.ch?.length > 0
        ? [
            {
              id: `stkchg-${one.id}-${i}`,
              type: 'stake-change',
              d: entry.d,
              t: entry.t,
              time: entry.t ? hhmm(entry.t) : null,
              asset: one.asset,
              stake: one.id,
              ch: entry.ch,
              fix: Boolean(entry.fix),
              auto: Boolean(entry.auto),
              ex: one.ex || null,
              gen: true,
            },
          ]
        : [],
    ),
  );
}

export function stakeJournal(journal: StakingContext, now: EpochMilliseconds): (StakeEndRecord | StakeChangeRecord)[] {
  return [...stakeEnds(journal, now), ...stakeChanges(journal.doc)];
}

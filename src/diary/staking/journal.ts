/**
 * Creates the entries about staking that the journal shows among the operations: the end of a stake, and changes of its
 * terms.
 */
import { formatTimeOfDay, getMomentAtTimeOfDay } from '../document/moments';
import { convertStakeToCurrentUnits, type StakingContext, listStakesOfKnownAssets } from './stake-splits';
import { calculateStakePlan } from './plan';
import type { Day, Diary, EpochMilliseconds, Stake, StakeChange, StakePlan } from '../types';
import { formatIsoDay } from '../../foundation/time/days';

/** The end of a stake, which the journal shows among the operations. The ledger doesn't use it. */
export interface StakeEndRecord {
  id: string;
  type: 'stake-end';
  d: Day;
  t: EpochMilliseconds;
  time: string;
  asset: string;
  /** The number of units that earned rewards when the stake ended, including compounded rewards. */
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
  /**
   * Whether the user ended the stake before its term was over. Also true if a stake that has no fixed term was ended.
   */
  early: boolean;
  gen: true;
}

/** A change of a stake's terms, which the journal shows among the operations. The ledger doesn't use it. */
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

function isEndedEarly(stake: Stake, plan: StakePlan): boolean {
  return Boolean(stake.ended && (!plan.termEnd || stake.ended < plan.termEnd));
}

/** The day on which a stake ended, or null if it hasn't ended yet. */
export function getStakeEndDayIfEnded(stake: Stake, plan: StakePlan): Day | null {
  if (plan.status !== 'ended') return null;
  return isEndedEarly(stake, plan) ? (stake.ended ?? null) : (plan.termEnd ?? stake.ended ?? null);
}

/**
 * Returns the moment whose time of day the journal shows for the end of a stake. If the user ended the stake early,
 * this is when they did so; otherwise it is when the stake was entered. Stakes from earlier versions of the app may
 * lack this moment. For them, the moment at which the app first notices the end is stored in the stake and returned.
 */
function getEndMoment(stake: Stake, early: boolean, now: EpochMilliseconds): EpochMilliseconds {
  const moment = early ? stake.endedAt : stake.createdAt;
  if (moment && moment > 0) return moment;
  stake.endSeenAt ||= now;
  return stake.endSeenAt;
}

export function listStakeEnds({ doc, splits }: StakingContext, now: EpochMilliseconds): StakeEndRecord[] {
  const today = formatIsoDay(new Date(now));
  const ends: StakeEndRecord[] = [];
  for (const stake of listStakesOfKnownAssets(doc)) {
    const plan = calculateStakePlan(convertStakeToCurrentUnits(stake, splits), today);
    const d = getStakeEndDayIfEnded(stake, plan);
    if (!d) continue;
    const since = splits.getStakeRatioSince(stake, d);
    const early = isEndedEarly(stake, plan);
    const time = formatTimeOfDay(getEndMoment(stake, early, now));
    ends.push({
      id: `stkend-${stake.id}`,
      type: 'stake-end',
      d,
      t: getMomentAtTimeOfDay(d, time),
      time,
      asset: stake.asset,
      qty: plan.principal / since,
      deposit: convertStakeToCurrentUnits(stake, splits).qty / since,
      earned: plan.earned / since,
      apr: stake.apr,
      term: stake.term,
      start: stake.start,
      compound: Boolean(stake.compound),
      payout: stake.payout,
      ex: stake.ex || null,
      stake: stake.id,
      pays: plan.pays.length,
      early,
      gen: true,
    });
  }
  return ends;
}

export function listStakeChanges(doc: Diary): StakeChangeRecord[] {
  return listStakesOfKnownAssets(doc).flatMap((stake) =>
    (stake.log ?? []).flatMap((entry, i): StakeChangeRecord[] =>
      entry.ch?.length > 0
        ? [
            {
              id: `stkchg-${stake.id}-${i}`,
              type: 'stake-change',
              d: entry.d,
              t: entry.t,
              time: entry.t ? formatTimeOfDay(entry.t) : null,
              asset: stake.asset,
              stake: stake.id,
              ch: entry.ch,
              fix: Boolean(entry.fix),
              auto: Boolean(entry.auto),
              ex: stake.ex || null,
              gen: true,
            },
          ]
        : [],
    ),
  );
}

export function listStakeEndsAndTermChanges(
  context: StakingContext,
  now: EpochMilliseconds,
): (StakeEndRecord | StakeChangeRecord)[] {
  return [...listStakeEnds(context, now), ...listStakeChanges(context.doc)];
}

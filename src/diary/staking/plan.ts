/** Calculates the payouts of a stake up to a day, the next payout, and whether the stake is locked or has ended. */
import { type PayoutTerms, getPayoutDay, countPayoutsPerYear, getStakeAprOnDay } from './schedule';
import type { Day, Stake, StakePlan, StakeVersion } from '../types';
import { addDays, countDaysBetween } from '../../foundation/time/days';

/** The most payouts of one stake, which is enough for daily payouts over more than a century. */
const MAX_PAYOUTS = 40_000;
const MIN_PERIOD_PART = 1e-9;

type Terms = PayoutTerms & { compound?: boolean | null };

/** A plan that is being calculated. `earningUnits` are the units on which rewards are currently paid. */
interface PlanRun {
  stake: Stake;
  until: Day;
  plan: StakePlan;
  earningUnits: number;
  stepsLeft: number;
}

function getEarlierDay(a: Day | null, b: Day | null): Day | null {
  if (!a || !b) return a ?? b;
  return a < b ? a : b;
}

function getTermDays(term: unknown): number {
  return Math.max(0, Math.round(Number(term) || 0));
}

/**
 * Adds a payout to the plan. If the payout is due after the last day of the plan, it is stored as the next payout
 * instead and the result is false.
 */
function addPayout(run: PlanRun, terms: Terms, reward: { d: Day; q: number; part?: number }): boolean {
  const { plan } = run;
  if (reward.d > run.until) {
    plan.next ??= { d: reward.d, q: reward.q };
    return false;
  }
  plan.pays.push({ ...reward, n: plan.pays.length + 1 });
  plan.earned += reward.q;
  if (terms.compound) run.earningUnits += reward.q;
  return true;
}

/**
 * Adds the payouts of a period in which the stake's terms don't change. The payout schedule begins on `fromDay`. If
 * `endDay` is between two payout days, a part of the next reward is paid on `endDay`.
 */
function payPeriod(run: PlanRun, terms: Terms, fromDay: Day, endDay: Day | null): void {
  let last = fromDay;
  for (let k = 1; ; k++) {
    if (run.stepsLeft-- <= 0) return;
    const day = getPayoutDay(terms, fromDay, k);
    const reward = run.earningUnits * (getStakeAprOnDay(run.stake, last) / 100 / countPayoutsPerYear(terms));
    if (endDay && day > endDay) {
      const whole = countDaysBetween(last, day);
      const part = last < endDay ? countDaysBetween(last, endDay) / (whole || 1) : 0;
      if (part > MIN_PERIOD_PART) addPayout(run, terms, { d: endDay, q: reward * part, part });
      return;
    }
    if (!addPayout(run, terms, { d: day, q: reward })) return;
    last = day;
  }
}

function setStatus(run: PlanRun, start: Day, term: number, autoRenew: boolean): StakePlan {
  const { plan, until } = run;
  const stop = run.stake.ended || null;
  if ((stop && stop <= until) || (plan.termEnd && plan.termEnd <= until && !autoRenew)) {
    plan.status = 'ended';
    plan.next = null;
  } else if (start > until) {
    plan.status = 'future';
    plan.lockEnd = term ? addDays(start, term) : null;
  } else if (plan.termEnd) {
    plan.status = 'locked';
    plan.lockEnd = plan.termEnd;
  }
  return plan;
}

/**
 * Calculates the payouts of a stake whose terms were never changed. Each time the stake is renewed at the end of its
 * lock-up period, its payout days are counted from the first day of the new period.
 */
function planTerms(run: PlanRun): StakePlan {
  const { stake, plan, until } = run;
  const term = getTermDays(stake.term);
  const stop = stake.ended || null;
  let from = stake.start;
  for (;;) {
    const termEnd = term ? addDays(from, term) : null;
    payPeriod(run, stake, from, getEarlierDay(termEnd, stop));
    plan.termEnd = termEnd;
    const renews = stake.autoRenew && termEnd && termEnd <= until && !(stop && stop <= termEnd);
    if (!renews || run.stepsLeft <= 0) break;
    from = termEnd;
    plan.cycles++;
  }
  plan.principal = stake.compound ? run.earningUnits : stake.qty;
  return setStatus(run, stake.start, term, Boolean(stake.autoRenew));
}

/** One lock-up period of a stake: its first day, and its number. */
interface Cycle {
  from: Day;
  count: number;
}

/**
 * The lock-up period that is running on a day. `version` has the terms that apply on that day, and `cycle` is the
 * lock-up period that was running when these terms came into force.
 */
function getCycleOn(day: Day, version: StakeVersion, cycle: Cycle): Cycle {
  const term = getTermDays(version.term);
  if (!term) return { ...cycle, from: day };
  const renewals = version.autoRenew ? Math.max(0, Math.floor(countDaysBetween(cycle.from, day) / term)) : 0;
  return { from: addDays(cycle.from, term * renewals), count: cycle.count + renewals };
}

/**
 * The last day of a lock-up period; null if the stake has none. If the user has shortened the period to less than the
 * time that has already passed, it ends on the day of this change.
 */
function getTermEnd(version: StakeVersion, { from }: Cycle): Day | null {
  const term = getTermDays(version.term);
  if (!term) return null;
  const end = addDays(from, term);
  return end < version.d ? version.d : end;
}

/**
 * Assigns to each version of the terms the lock-up period that was running when the version came into force. If there
 * was none, a new period starts on that day.
 */
function assignCycles(versions: readonly StakeVersion[]): { version: StakeVersion; cycle: Cycle }[] {
  let before: { version: StakeVersion; cycle: Cycle } | null = null;
  return versions.map((version) => {
    const cycle = before ? getCycleOn(version.d, before.version, before.cycle) : { from: version.d, count: 1 };
    return (before = { version, cycle });
  });
}

/**
 * Adds the payouts of a stake from its start until its terms were first changed. The payout schedule starts again at
 * each renewal, exactly as in `planTerms`, so that a later change of the terms doesn't alter rewards that were already
 * paid.
 */
function payFirstTerms(run: PlanRun, version: StakeVersion, end: Day): void {
  const term = getTermDays(version.term);
  for (let from = version.d; from < end && !run.plan.next && run.stepsLeft > 0;) {
    const to = getEarlierDay(term ? addDays(from, term) : null, end) ?? end;
    payPeriod(run, version, from, to);
    from = to;
  }
}

/**
 * The plan of a stake whose terms were changed. Each version of the terms has its own payout schedule from its first
 * day.
 */
function planVersions(run: PlanRun, versions: readonly StakeVersion[], first: StakeVersion): StakePlan {
  const { stake, plan, until } = run;
  const stop = stake.ended || null;
  const stretches = assignCycles(versions);
  let before: StakeVersion | null = null;
  for (const [i, { version, cycle }] of stretches.entries()) {
    if (version.d > until || (stop && version.d > stop)) break;
    const deposit = Number(version.qty) || 0;
    if (before && version.compound)
      run.earningUnits = Math.max(0, run.earningUnits + deposit - (Number(before.qty) || 0));
    else run.earningUnits = deposit;
    const termEnd = version.autoRenew ? null : getTermEnd(version, cycle);
    const end = getEarlierDay(getEarlierDay(versions[i + 1]?.d ?? null, stop), termEnd);
    if (i === 0 && end) payFirstTerms(run, version, end);
    else payPeriod(run, version, version.d, end);
    before = version;
    if (plan.next) break;
  }

  const { version: current, cycle } = stretches.at(-1) ?? { version: first, cycle: { from: first.d, count: 1 } };
  const running = getCycleOn(until, current, cycle);
  plan.principal = current.compound ? run.earningUnits : Number(current.qty) || 0;
  plan.termEnd = getTermEnd(current, running);
  plan.cycles = running.count;
  return setStatus(run, first.d, getTermDays(current.term), Boolean(current.autoRenew));
}

/** What a stake has paid up to a day, and its status on that day. */
export function calculateStakePlan(stake: Stake, untilDay: Day): StakePlan {
  const deposit = Number(stake.qty) || 0;
  const plan: StakePlan = {
    pays: [],
    earned: 0,
    principal: deposit,
    status: 'active',
    lockEnd: null,
    termEnd: null,
    next: null,
    cycles: 1,
  };
  const run: PlanRun = { stake, until: untilDay, plan, earningUnits: deposit, stepsLeft: MAX_PAYOUTS };
  const versions = stake.vers ?? [];
  const first = versions[0];
  if (stake.start && first && versions.length > 1) return planVersions(run, versions, first);
  if (!stake.start || !(deposit > 0)) return { ...plan, status: 'ended' };
  return planTerms(run);
}

/** The first day of the lock-up period that is running on a day, or null if there is none. */
export function getStartOfLockUpPeriod(stake: Stake, day: Day): Day | null {
  const { status, lockEnd } = calculateStakePlan(stake, day);
  return status === 'locked' && lockEnd ? addDays(lockEnd, -getTermDays(stake.term)) : null;
}

/** Converts the input of the stake form into the record that is stored. */
import { findLastIndexUpTo } from '../../diary/document/search-by-day';
import { UNIT_TOLERANCE } from '../../diary/figures/shortfalls';
import { calculateStakePlan, getStartOfLockUpPeriod } from '../../diary/staking/plan';
import { STAKE_VERSION_FIELDS, getPayoutIntervalDays, createStakeVersion } from '../../diary/staking/schedule';
import type { Day, EpochMilliseconds, Stake, StakeChange, StakeVersion } from '../../diary/types';
import { clamp } from '../../foundation/helpers';
import { addDays } from '../../foundation/time/days';

/** The stake before the edit, and whether the edit applies only from today. */
export interface StakeEdit {
  old: Stake;
  /**
   * Whether the stake began before today and hasn't ended. The user can then choose that the changes apply only from
   * today.
   */
  isRunning: boolean;
  /** Whether the changes apply only from today. Otherwise they apply from the stake's start. */
  fromToday: boolean;
  today: Day;
}

/**
 * The longest term and payout interval of a stake: a hundred years. Much larger numbers would lead to invalid dates.
 */
const MAX_TERM_DAYS = 36_500;
const RATE_TOLERANCE = 1e-9;
/** The terms that decide which rewards a stake pays during a lock-up period, and when. */
const REWARD_FIELDS = ['qty', 'payout', 'every', 'compound'] as const;
const LOGGED_FIELDS = ['qty', 'apr', 'payout', 'every', 'compound', 'term', 'autoRenew', 'start', 'ex'] as const;

/** Returns the stake as it was before all changes of its terms that apply from today. */
function undoChangesOfToday(stake: Stake, today: Day): Stake & { vers: StakeVersion[] } {
  const versions = stake.vers?.length ? stake.vers : [createStakeVersion(stake, stake.start)];
  const vers = versions.filter(({ d }, index) => index === 0 || d < today);
  const { d: _, ...terms } = vers.at(-1) ?? createStakeVersion(stake, stake.start);
  return Object.assign({ ...stake, vers }, terms);
}

/**
 * Prepares the edit of a stake. Whether the stake is still running is decided by the terms from before today. If the
 * user has entered a wrong term today that ends the stake, the term can therefore still be corrected from today on.
 */
export function createStakeEdit(stake: Stake, today: Day): StakeEdit {
  const { status } = calculateStakePlan(undoChangesOfToday(stake, today), today);
  const isRunning = stake.start < today && status !== 'ended' && status !== 'future';
  return { old: stake, isRunning, fromToday: isRunning, today };
}

/** Converts a value for comparison. Missing, empty and false values are equal, and so are 5 and "5". */
function normalizeValue(value: Stake[(typeof LOGGED_FIELDS)[number]]): string {
  if (value == null || value === '' || value === false) return '';
  return String(Number.isFinite(Number(value)) ? Number(value) : value);
}

function hasSameTerms(
  version: Partial<StakeVersion> | undefined,
  stake: Stake,
  fields: readonly (typeof STAKE_VERSION_FIELDS)[number][],
): boolean {
  return fields.every((key) => normalizeValue(version?.[key]) === normalizeValue(stake[key]));
}

/**
 * Returns the history of the rate with a new rate from `firstDay` on. All entries from this day on are replaced. No
 * entry is added if the rate was the same before. The stake itself isn't changed.
 */
export function getStakeRatesWithNewRate(stake: Stake, firstDay: Day, apr: number): NonNullable<Stake['rates']> {
  const steps = stake.rates?.length ? stake.rates : [{ d: stake.start, apr: stake.apr }];
  const earlier = steps.filter(({ d }) => d < firstDay);
  return earlier.at(-1)?.apr === apr ? earlier : [...earlier, { d: firstDay, apr }];
}

/**
 * Returns all versions of the stake's terms, with the changed terms valid from today. If the terms are the same as
 * before, no version is added, because each version starts its own payout schedule. For the same reason, a change of
 * only the lock-up period or its renewal applies to the running period from its first day, so that the payouts stay on
 * their days. A new rate needs a new schedule, because each payout has the rate of the day on which its period began.
 */
function addVersion(changed: Stake, { old, today }: StakeEdit): StakeVersion[] {
  const before = undoChangesOfToday(old, today);
  const { vers: versions } = before;
  const termStart = getStartOfLockUpPeriod(before, today);
  const applyFrom = (day: Day): StakeVersion[] => {
    const earlier = versions.filter(({ d }) => d < day);
    const isBack = (day === today || day === termStart) && hasSameTerms(earlier.at(-1), changed, STAKE_VERSION_FIELDS);
    return isBack ? earlier : [...earlier, createStakeVersion(changed, day)];
  };
  const hasNewRate = changed.rates?.at(-1)?.d === today;
  if (!termStart || hasNewRate || !hasSameTerms(before, changed, REWARD_FIELDS)) return applyFrom(today);
  // Only the terms from the stake's start begin a new payout schedule with each renewal.
  const scheduleStart = versions.slice(1).at(-1)?.d ?? termStart;
  const vers = applyFrom(scheduleStart);
  // The change can't apply to the running period if this would already be over with its new length.
  const { lockEnd } = calculateStakePlan({ ...changed, vers }, today);
  return lockEnd === addDays(termStart, changed.term) ? vers : applyFrom(today);
}

/**
 * Returns a history whose first day was corrected. What applied on the new first day now applies from it on, and later
 * entries stay.
 */
function moveFirstDay<Entry extends { d: Day }>(history: readonly Entry[], firstDay: Day): Entry[] {
  const [first, ...later] = history.slice(Math.max(0, findLastIndexUpTo(history, firstDay)));
  return first ? [{ ...first, d: firstDay }, ...later] : [];
}

/**
 * Returns the versions of an ended stake's terms after a correction. A new value replaces the old one only where the
 * old one applied, so that a deposit that was increased later still counts from its own day.
 */
function correctVersions(old: Stake, corrected: Stake): NonNullable<Stake['vers']> {
  return moveFirstDay(old.vers ?? [], corrected.start).map((version) => {
    const replaced = STAKE_VERSION_FIELDS.filter((key) => normalizeValue(version[key]) === normalizeValue(old[key]));
    return { ...version, ...Object.fromEntries(replaced.map((key) => [key, corrected[key] ?? null])) };
  });
}

function normalizeStake(draft: Stake): Stake {
  const term = clamp(Math.round(draft.term), 0, MAX_TERM_DAYS);
  const stake = { ...draft, term, autoRenew: term > 0 && Boolean(draft.autoRenew) };
  if (stake.payout === 'N') stake.every = Math.min(MAX_TERM_DAYS, getPayoutIntervalDays(stake));
  else delete stake.every;
  if (!stake.ex) delete stake.ex;
  return stake;
}

/**
 * Returns the stake that the form describes, as it would be stored, but without a new entry in its change log. `edit`
 * is null for a new stake.
 */
export function createStakeFromDraft(draft: Stake, edit: StakeEdit | null): Stake {
  const stake = normalizeStake(draft);
  if (!edit) return stake;
  const { old, today } = edit;
  const hasNewRate = Math.abs(stake.apr - old.apr) > RATE_TOLERANCE;
  if (edit.fromToday) {
    Object.assign(stake, { start: old.start, asset: old.asset });
    if (hasNewRate) stake.rates = getStakeRatesWithNewRate(old, today, stake.apr);
    if (!hasSameTerms(old, stake, STAKE_VERSION_FIELDS)) stake.vers = addVersion(stake, edit);
    return stake;
  }
  // Only for a running stake, the form says that the current terms then apply from its start.
  if (edit.isRunning) delete stake.vers;
  else if (old.vers) stake.vers = correctVersions(old, stake);
  const hasNewStart = stake.start !== old.start;
  if (hasNewRate || (hasNewStart && edit.isRunning)) delete stake.rates;
  else if (hasNewStart && old.rates) stake.rates = moveFirstDay(old.rates, stake.start);
  return stake;
}

/** Returns a copy of the stake with a log entry about the edit, or the same stake if no logged field has changed. */
export function copyStakeWithChangeLogEntry(
  stake: Stake,
  { old, fromToday, today }: StakeEdit,
  now: EpochMilliseconds,
): Stake {
  const hasCustomPeriod = old.payout === 'N' || stake.payout === 'N';
  const keys = LOGGED_FIELDS.filter(
    (key) => (key !== 'every' || hasCustomPeriod) && normalizeValue(old[key]) !== normalizeValue(stake[key]),
  );
  if (keys.length === 0) return stake;
  const entry: StakeChange = { t: now, d: today, ch: keys.map((key) => [key, old[key] ?? null, stake[key] ?? null]) };
  if (!fromToday) entry.fix = true;
  return { ...stake, log: [...(old.log ?? []), entry] };
}

/**
 * Returns the largest deposit that the free units allow. While a stake is edited, its own units count as free, too. If
 * its rewards are compounded, they are subtracted, because they aren't part of the deposit.
 */
export function calculateMaxStakeDeposit(
  unitsNotInOtherStakes: number,
  isCompound: boolean,
  edit: StakeEdit | null,
): number {
  if (!edit) return unitsNotInOtherStakes;
  const { principal, earned } = calculateStakePlan(edit.old, edit.today);
  const compoundedRewards = edit.fromToday ? principal - edit.old.qty : earned;
  const largest = Math.max(0, isCompound ? unitsNotInOtherStakes - compoundedRewards : unitsNotInOtherStakes);
  return Math.abs(largest - edit.old.qty) < UNIT_TOLERANCE ? edit.old.qty : largest;
}

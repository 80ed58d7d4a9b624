/** Calculates the days on which a stake pays rewards, its yearly rate on a day, and its effective annual yield. */
import { findLastIndexUpTo } from '../document/search-by-day';
import type { Day, Stake, StakeVersion } from '../types';
import { addDays, lastOfMonth } from '../../foundation/time/days';
import { padToTwoDigits } from '../../foundation/helpers';

/** The payout intervals by code. An unknown code counts as monthly. */
export const STAKE_PAYOUTS = {
  D: 'Ежедневно',
  W: 'Еженедельно',
  M: 'Ежемесячно',
  Y: 'Ежегодно',
  N: 'Свой период',
} as const;

/** The fields of a stake that make up a version of its terms. */
export const STAKE_VERSION_FIELDS = ['qty', 'payout', 'every', 'compound', 'term', 'autoRenew'] as const;

/** The terms that decide how often a stake pays. They are stored in a stake and in each version of its terms. */
export type PayoutTerms = Pick<Stake | StakeVersion, 'payout' | 'every'>;

/** The current terms of a stake, as a version that applies from a day on. */
export function createStakeVersion(stake: Stake, day: Day): StakeVersion {
  return {
    d: day,
    qty: stake.qty ?? null,
    payout: stake.payout ?? null,
    every: stake.every ?? null,
    compound: stake.compound ?? null,
    term: stake.term ?? null,
    autoRenew: stake.autoRenew ?? null,
  };
}

/** The days between the payouts of a custom interval: a whole number, at least 1. */
export function getPayoutIntervalDays(terms: { every?: number | null }): number {
  return Math.max(1, Math.round(Number(terms.every) || 1));
}

/** Returns the same day of the month a number of months later, or the last day of a shorter month. */
export function addMonthsToDay(day: Day, months: number): Day {
  const count = Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7)) - 1 + months;
  const year = Math.floor(count / 12);
  const month = `${String(year).padStart(4, '0')}-${padToTwoDigits(count - year * 12 + 1)}`;
  const last = lastOfMonth(month);
  const same = month + day.slice(7, 10);
  return same < last ? same : last;
}

/**
 * The day of the payout with this number. All payout days are counted from the start, so that monthly payouts return to
 * the 31st after a shorter month.
 */
export function getPayoutDay(terms: PayoutTerms, startDay: Day, payoutNumber: number): Day {
  switch (terms.payout) {
    case 'D':
      return addDays(startDay, payoutNumber);
    case 'W':
      return addDays(startDay, 7 * payoutNumber);
    case 'N':
      return addDays(startDay, getPayoutIntervalDays(terms) * payoutNumber);
    case 'Y':
      return addMonthsToDay(startDay, 12 * payoutNumber);
    default:
      return addMonthsToDay(startDay, payoutNumber);
  }
}

export function countPayoutsPerYear(terms: PayoutTerms): number {
  switch (terms.payout) {
    case 'D':
      return 365;
    case 'W':
      return 365 / 7;
    case 'N':
      return 365 / getPayoutIntervalDays(terms);
    case 'Y':
      return 1;
    default:
      return 12;
  }
}

/** The yearly rate on a day, in per cent. */
export function getStakeAprOnDay(stake: Stake, day: Day): number {
  const rates = stake.rates ?? [];
  const inForce = rates[Math.max(0, findLastIndexUpTo(rates, day))];
  return Number(inForce ? inForce.apr : stake.apr) || 0;
}

/** The effective annual yield (APY), as a fraction. Without compounding it is the same as the yearly rate. */
export function getStakeApy(stake: Stake): number {
  const rate = (Number(stake.apr) || 0) / 100;
  if (!stake.compound) return rate;
  const n = countPayoutsPerYear(stake);
  return (1 + rate / n) ** n - 1;
}

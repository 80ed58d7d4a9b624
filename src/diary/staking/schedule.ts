import { findLastIndexUpTo } from '../document/search-by-day';
import type { Day, Stake, StakeVersion } from '../types';
import { addDays, lastOfMonth } from '../../foundation/time/days';
import { pad } from '../../foundation/helpers';

/** Payout codes and their names; a code that isn't here counts as monthly. */
export const STAKE_PAYOUTS = {
  D: 'Ежедневно',
  W: 'Еженедельно',
  M: 'Ежемесячно',
  Y: 'Ежегодно',
  N: 'Свой период',
} as const;

/** The terms that make a version of a stake. */
export const STAKE_VKEYS = ['qty', 'payout', 'every', 'compound', 'term', 'autoRenew'] as const;

/** What of a stake, or of one version of it, decides when it pays and how much. */
export type PayoutTerms = Pick<Stake | StakeVersion, 'payout' | 'every'>;

export function stakeSnap(stake: Stake, day: Day): StakeVersion {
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

/** Days between the payouts of an own period: whole, at least 1. */
export function stakeEvery(terms: { every?: number | null }): number {
  return Math.max(1, Math.round(Number(terms.every) || 1));
}

/** The same day of the month n months later, or that month's last day when it is shorter. */
export function addMonthsIso(day: Day, months: number): Day {
  const count = Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7)) - 1 + months;
  const year = Math.floor(count / 12);
  const month = `${String(year).padStart(4, '0')}-${pad(count - year * 12 + 1)}`;
  const last = lastOfMonth(month);
  const same = month + day.slice(7, 10);
  return same < last ? same : last;
}

/** The k-th payout day after a start; counted from the start each time, so the 31st comes back after February. */
export function getPayoutDay(terms: PayoutTerms, start: Day, k: number): Day {
  switch (terms.payout) {
    case 'D':
      return addDays(start, k);
    case 'W':
      return addDays(start, 7 * k);
    case 'N':
      return addDays(start, stakeEvery(terms) * k);
    case 'Y':
      return addMonthsIso(start, 12 * k);
    default:
      return addMonthsIso(start, k);
  }
}

export function countPayoutsPerYear(terms: PayoutTerms): number {
  switch (terms.payout) {
    case 'D':
      return 365;
    case 'W':
      return 365 / 7;
    case 'N':
      return 365 / stakeEvery(terms);
    case 'Y':
      return 1;
    default:
      return 12;
  }
}

/** The yearly rate in force on a day, in per cent. */
export function stakeAprAt(stake: Stake, day: Day): number {
  const rates = stake.rates ?? [];
  const inForce = rates[Math.max(0, findLastIndexUpTo(rates, day))];
  return Number(inForce ? inForce.apr : stake.apr) || 0;
}

/** The effective yearly yield, a fraction. */
export function stakeApy(stake: Stake): number {
  const rate = (Number(stake.apr) || 0) / 100;
  if (!stake.compound) return rate;
  const n = countPayoutsPerYear(stake);
  return (1 + rate / n) ** n - 1;
}

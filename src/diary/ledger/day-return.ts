import type { ComputedDiary } from '../document/computed-diary';
import { findLastIndexUpTo } from '../document/search-by-day';
import type { Day } from '../types';

/**
 * Returns the day's income as a fraction of the invested capital, or 0 if there is no capital. The capital is
 * `valueBefore` plus the money brought in (`flow`). A negative `flow` isn't subtracted. If `peakCapital` is given, it
 * is used as the capital instead, for example on a day when most of the money was withdrawn again.
 */
export function calculateDayReturn(
  income: number,
  valueBefore: number,
  flow: number,
  peakCapital?: number | null,
): number {
  const capital = peakCapital ?? valueBefore + Math.max(0, flow);
  return capital > 0 ? income / capital : 0;
}

/**
 * The highest capital that was invested during a day, if most of it was withdrawn again on the same day; otherwise
 * undefined. The day's return is measured by this capital: if 1000 is deposited, 2 is lost and 998 is withdrawn, the
 * return is −0.2 % and not −100 %. "Most" means that the highest capital is more than three times what stayed. Twice
 * would not be enough: a user who enters coins that are already held as a deposit and then as a withdrawal also doubles
 * the capital for a moment.
 */
export function getPeakCapitalIfMostWithdrawn(valueBefore: number, flow: number, peakFlow: number): number | undefined {
  const stayed = valueBefore + Math.max(0, flow);
  return 3 * stayed < valueBefore + peakFlow ? valueBefore + peakFlow : undefined;
}

/**
 * Returns the highest capital that was invested in the portfolio at any time after `afterDay` and up to `upToDay`, if
 * most of it was withdrawn again in this period. Otherwise returns undefined. If `upToDay` is null, the period has no
 * end.
 */
export function getPortfolioPeakCapitalIfMostWithdrawn(
  { ledger }: Pick<ComputedDiary, 'ledger'>,
  valueBefore: number,
  afterDay: Day,
  upToDay: Day | null,
  flow: number,
): number | undefined {
  let now = 0;
  let peakFlow = 0;
  for (let i = findLastIndexUpTo(ledger.steps, afterDay) + 1; i < ledger.steps.length; i++) {
    const step = ledger.steps[i];
    if (!step || (upToDay && step.d > upToDay)) break;
    for (const entry of step.entries) {
      now += entry.flow;
      peakFlow = Math.max(peakFlow, now);
    }
  }
  return getPeakCapitalIfMostWithdrawn(valueBefore, flow, peakFlow);
}

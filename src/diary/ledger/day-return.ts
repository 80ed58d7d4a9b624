import type { ComputedDiary } from '../document/computed-diary';
import { findLastIndexUpTo } from '../document/search-by-day';
import type { Day } from '../types';

/**
 * The return as a fraction of the invested capital, which is the previous value plus the money brought in. Money
 * brought in counts from the start of the day, money taken out until its end. Without capital the return is 0.
 * `peakCapital` replaces this capital on days when most of the money left again.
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
 * The highest capital that was invested during a day, if most of it was withdrawn on the same day. Example: 1000 is
 * deposited, a coin is bought and sold at a loss of 2, and 998 is withdrawn. The net deposit is 2, so the day's return
 * would be −100 %. Measured by the 1000, it is −0.2 %. Returns undefined unless the highest capital is more than three
 * times the capital that stayed. A factor of two also occurs when a user enters the same coins as a deposit and as a
 * withdrawal.
 */
export function getRoundTripPeakCapital(valueBefore: number, flow: number, peakFlow: number): number | undefined {
  const stayed = valueBefore + Math.max(0, flow);
  return 3 * stayed < valueBefore + peakFlow ? valueBefore + peakFlow : undefined;
}

/** The result of `getRoundTripPeakCapital` for the whole portfolio and the days after `afterDay` up to `upToDay`. */
export function getPortfolioRoundTripPeakCapital(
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
  return getRoundTripPeakCapital(valueBefore, flow, peakFlow);
}

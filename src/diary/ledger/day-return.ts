import type { ComputedDiary } from '../document/computed-diary';
import { findLastIndexUpTo } from '../document/search-by-day';
import type { Day } from '../types';

/**
 * A return as a fraction of what was at work: the value before and the money brought in,
 * which counts from the start of the day; money taken out worked until its end.
 * Nothing at work has no return. `passed` holds instead when most of the money left again.
 */
export function calculateDayReturn(income: number, before: number, flow: number, passed?: number | null): number {
  const capital = passed ?? before + Math.max(0, flow);
  return capital > 0 ? income / capital : 0;
}

/**
 * Money from outside may only pass through: 1000 buy a coin that is sold again for 998 the same day. What stayed (2)
 * would make that a loss of 100 %, which no later day could mend. Then the most that was in at once was at work.
 * One's own coins, written down as brought in and taken out, make about twice the capital: that is an ordinary day.
 */
export function getPassThroughCapital(before: number, flow: number, most: number): number | undefined {
  const stayed = before + Math.max(0, flow);
  return 3 * stayed < before + most ? before + most : undefined;
}

/** The same for the whole portfolio, from one close to another. */
export function getPortfolioPassThroughCapital(
  { walk }: Pick<ComputedDiary, 'walk'>,
  before: number,
  after: Day,
  upTo: Day | null,
  flow: number,
): number | undefined {
  let now = 0;
  let most = 0;
  for (let i = findLastIndexUpTo(walk.steps, after) + 1; i < walk.steps.length; i++) {
    const step = walk.steps[i];
    if (!step || (upTo && step.d > upTo)) break;
    for (const entry of step.entries) {
      now += entry.flow;
      most = Math.max(most, now);
    }
  }
  return getPassThroughCapital(before, flow, most);
}

/** Records when each market was last polled. */
import type { EpochMilliseconds } from '../../diary/types';
import { state } from '../state';

/**
 * Called after each run of a price loop. If no market answered, there is no connection, and the run doesn't count as a
 * poll.
 */
export function recordMarketPollTimes(
  markets: Iterable<string>,
  polledAt: EpochMilliseconds,
  hasAnyAnswered: boolean,
): void {
  for (const market of markets) state.asked.set(market, hasAnyAnswered ? polledAt : (state.asked.get(market) ?? 0));
}

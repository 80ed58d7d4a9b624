/** Records when each market was last polled. */
import type { EpochMilliseconds } from '../../diary/types';
import { state } from '../state';

/**
 * Records when the markets were polled. If none of them answered, there is no connection: the markets then keep their
 * earlier times, or get 0 if they have none.
 */
export function recordMarketPollTimes(
  markets: Iterable<string>,
  polledAt: EpochMilliseconds,
  hasAnyAnswered: boolean,
): void {
  for (const market of markets) state.asked.set(market, hasAnyAnswered ? polledAt : (state.asked.get(market) ?? 0));
}

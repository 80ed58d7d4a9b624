/** Whom the prices' turns have asked. */
import type { EpochMilliseconds } from '../../diary/types';
import { state } from '../state';

/** A turn has ended, with prices or without. While nobody answers the line is dead, and nobody was asked. */
export function recordPolledMarkets(markets: Iterable<string>, at: EpochMilliseconds, hasAnyAnswered: boolean): void {
  for (const market of markets) state.asked.set(market, hasAnyAnswered ? at : (state.asked.get(market) ?? 0));
}

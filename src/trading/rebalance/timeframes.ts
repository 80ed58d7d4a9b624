import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';

/**
 * The timeframes of a rebalancing simulation. `ms` is the length of a candle, and `keep` the number of days for which
 * the app server stores these candles; 0 means that it stores all.
 */
export const REBALANCE_TIMEFRAMES = {
  '5m': { ms: 5 * MINUTE, keep: 7 },
  '15m': { ms: 15 * MINUTE, keep: 7 },
  '30m': { ms: 30 * MINUTE, keep: 7 },
  '1h': { ms: HOUR, keep: 400 },
  '4h': { ms: 4 * HOUR, keep: 400 },
  '1D': { ms: DAY, keep: 0 },
} as const;

export type RebalanceTimeframe = keyof typeof REBALANCE_TIMEFRAMES;

export function parseRebalanceTimeframe(code: unknown): RebalanceTimeframe {
  return typeof code === 'string' && Object.hasOwn(REBALANCE_TIMEFRAMES, code) ? (code as RebalanceTimeframe) : '1D';
}

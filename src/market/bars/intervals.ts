/** The lengths of timeframes, and MEXC's own codes for two of them. */
import { TIMEFRAMES } from './timeframes';
import type { Timeframe } from '../types';

/** Returns the length of a timeframe. Undefined for calendar months and years and for unknown codes. */
export function getFixedTimeframeLengthMs(timeframe: string): number | undefined {
  const spec = Object.hasOwn(TIMEFRAMES, timeframe) ? TIMEFRAMES[timeframe as keyof typeof TIMEFRAMES] : undefined;
  return spec?.cal ? undefined : spec?.ms;
}

/** Converts MEXC's codes "60m" and "1d" to "1h" and "1D". Other codes are returned as they are. */
export function parseMexcTimeframe(timeframe: string): Timeframe {
  return timeframe === '60m' ? '1h' : timeframe === '1d' ? '1D' : (timeframe as Timeframe);
}

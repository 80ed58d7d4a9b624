/** The timeframes that exchanges serve. MEXC calls two of them by names of its own. */
import { TF } from './timeframes';
import type { Timeframe } from '../types';

/** Undefined for calendar months and years and for codes that nobody knows. */
export function getIntervalMs(tf: string): number | undefined {
  const spec = Object.hasOwn(TF, tf) ? TF[tf as keyof typeof TF] : undefined;
  return spec?.cal ? undefined : spec?.ms;
}

/** MEXC's codes are welcome wherever ours are. */
export function parseMexcTimeframe(tf: string): Timeframe {
  return tf === '60m' ? '1h' : tf === '1d' ? '1D' : (tf as Timeframe);
}

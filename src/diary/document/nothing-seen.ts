import type { Day, LiveRecord } from '../types';

/** The record of a day on which the device hasn't looked at the market. */
export function nothingSeen(d: Day): LiveRecord {
  return { d, prices: {}, ts: 0, fx: null, btcPx: null, fxs: null };
}

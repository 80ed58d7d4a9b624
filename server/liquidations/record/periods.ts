/** Divides time into periods, such as the hours, days and weeks for which totals of liquidations are stored. */
import { DAY, HOUR, WEEK } from '../../../src/foundation/time/durations';

/** An hour, a day or a week for which totals are stored. Weeks are counted from 1 January 1970. */
export interface TotalsPeriod {
  span: number;
  t: number;
}

export function getPeriodStart(time: number, periodMs: number): number {
  return Math.floor(time / periodMs) * periodMs;
}

/** Divides the time between two full hours into as few periods as possible. None is longer than `maxPeriodMs`. */
export function splitIntoTotalsPeriods(from: number, to: number, maxPeriodMs = WEEK): TotalsPeriod[] {
  const found: TotalsPeriod[] = [];
  for (let t = from; t < to;) {
    const span = [WEEK, DAY].find((long) => long <= maxPeriodMs && t % long === 0 && t + long <= to) ?? HOUR;
    found.push({ span, t });
    t += span;
  }
  return found;
}

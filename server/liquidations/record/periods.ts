import { DAY, HOUR, WEEK } from '../../../src/foundation/time/durations';

/** An hour, a day or a week that has totals. All of them are counted from the epoch. */
export interface Period {
  span: number;
  t: number;
}

export function startOfPeriod(t: number, span: number): number {
  return Math.floor(t / span) * span;
}

/** The fewest periods that fill the time between two full hours, none longer than `longest`. */
export function periods(from: number, to: number, longest = WEEK): Period[] {
  const found: Period[] = [];
  for (let t = from; t < to;) {
    const span = [WEEK, DAY].find((long) => long <= longest && t % long === 0 && t + long <= to) ?? HOUR;
    found.push({ span, t });
    t += span;
  }
  return found;
}

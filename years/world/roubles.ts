/** What a dollar costs in roubles: the bank's rate, and the exchangers' a little above it. */
import { officialRate } from '../../server/simulated/currencies';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** The bank's day begins at midnight in Moscow. */
const bankDay = (moment: number): string => new Date(moment + 3 * HOUR).toISOString().slice(0, 10);

/** Every day's is asked for after each visit. */
const rates = new Map<string, number>();

/** At a weekend the bank still has Friday's. */
export function atBank(day: string): number {
  const rate = rates.get(day) ?? officialRate('RUB', day).units;
  rates.set(day, rate);
  return rate;
}

/** What exchangers add to the bank's rate: between 1 and 4 %, and another share every day. */
function distance(day: string): number {
  const date = Date.parse(day) / DAY;
  return 1.025 + 0.008 * Math.sin(date / 40) + 0.006 * Math.sin(2.3 * date);
}

export function roublesAt(moment: number): number {
  const day = bankDay(moment);
  // They move a little all day: so two devices have hardly ever heard the same.
  return atBank(day) * distance(day) * (1 + 0.0003 * Math.sin(moment / HOUR));
}

/**
 * Of a whole day, for somebody who heard the exchangers on certain days: any other day is as far from the bank's rate as
 * the nearest of them. Two may be as near.
 */
export function roublesOn(day: string, heard: ReadonlyMap<string, readonly number[]>): number[] {
  const date = Date.parse(day);
  let least = Infinity;
  let nearest: [string, readonly number[]][] = [];
  for (const one of heard) {
    const away = Math.abs(Date.parse(one[0]) - date);
    if (away < least) nearest = [];
    if (away <= least) nearest.push(one);
    least = Math.min(least, away);
  }
  return nearest.flatMap(([other, known]) => known.map((rate) => (atBank(day) * rate) / atBank(other)));
}

/** What a dollar costs in roubles: the bank's rate, and the exchangers' a little above it. */
import { officialRate } from '../../server/simulated/currencies';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** The bank's day begins at midnight in Moscow. */
const bankDay = (moment: number): string => new Date(moment + 3 * HOUR).toISOString().slice(0, 10);

/** At a weekend the bank still has Friday's. */
export const atBank = (day: string): number => officialRate('RUB', day).units;

/** What exchangers add to the bank's rate: between 1 and 4 %, and another share every day. */
function distance(day: string): number {
  const date = Date.parse(day) / DAY;
  return 1.025 + 0.008 * Math.sin(date / 40) + 0.006 * Math.sin(2.3 * date);
}

export function roublesAt(moment: number): number {
  const day = bankDay(moment);
  return atBank(day) * distance(day);
}

/**
 * Of a whole day, for somebody who heard the exchangers on certain days: any other day is as far from the bank's rate as
 * the nearest of them. Two may be as near.
 */
export function roublesOn(day: string, heard: ReadonlyMap<string, readonly number[]>): number[] {
  const away = (other: string): number => Math.abs(Date.parse(other) - Date.parse(day));
  const least = Math.min(...[...heard.keys()].map(away));
  const nearest = [...heard].filter(([other]) => away(other) === least);
  return nearest.flatMap(([other, rates]) => rates.map((rate) => (atBank(day) * rate) / atBank(other)));
}

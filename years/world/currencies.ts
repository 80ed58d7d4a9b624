/** What a dollar costs in further money: a central bank's rate of the day, or what the market paid at its end. */
import { officialRate, perDollar } from '../../server/simulated/currencies';

const DAY = 86_400_000;

/** Of banks that tell each day, or only today, and of none. */
export const MONEYS = ['EUR', 'GBP', 'KZT', 'PLN', 'RSD'] as const;

/** Every day's are asked for after each visit. */
const known = new Map<string, readonly number[]>();

function asked(code: string, day: string): readonly number[] {
  let end = Date.parse(day) + DAY;
  // Currencies rest at weekends.
  while ([0, 6].includes(new Date(end - DAY).getUTCDay())) end -= DAY;
  return [officialRate(code, day).units, perDollar(code, end - 1000, end)?.c ?? NaN];
}

export function unitsOn(code: string, day: string): readonly number[] {
  const name = `${code} ${day}`;
  const units = known.get(name) ?? asked(code, day);
  known.set(name, units);
  return units;
}

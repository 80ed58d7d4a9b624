/** What a dollar costs in further money: a central bank's rate of the day, or what the market paid at its end. */
import { officialRate, perDollar } from '../../server/simulated/currencies';
import { dayAfter } from '../truth/days';
import { lastTrade } from './prices';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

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

/**
 * Where the bank is, today may still be yesterday, or tomorrow already. The market may have told its rate up to three hours
 * ago.
 */
export function unitsNow(code: string, today: string, now: number): number[] {
  const banks = [-1, 0, 1].map((away) => officialRate(code, dayAfter(today, away)).units);
  return [...banks, ...[0, 1, 2, 3].map((hours) => lastTrade(`FX_IDC:USD${code}`, now - hours * HOUR))];
}

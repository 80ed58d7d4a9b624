/** Exchange rates of national currencies: the true market rate, and the rates that the app can get from its sources. */
import { getLatestOfficialRate, getUnitsPerDollar } from '../../server/simulated/currencies';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** Currencies whose banks publish past rates, only today's rate, or none. */
export const MONEYS = ['EUR', 'GBP', 'KZT', 'PLN', 'RSD'] as const;
/** Currencies whose banks also publish past rates. The app uses market rates for the others. */
const BY_BANK: ReadonlySet<string> = new Set(['RUB', 'KZT', 'PLN']);

/** The market's rate at a moment, in units per dollar. */
export function marketAt(code: string, moment: number): number {
  return getUnitsPerDollar(code, moment - 1000, moment)?.c ?? NaN;
}

/** By this time in UTC every bank has set its rate of the day. */
const SET_BY = 20 * HOUR;

/** Cached, because all days are compared after each visit. */
const known = new Map<string, readonly number[]>();

/** The central bank's rate for a day, as far as it is known at `now`. */
export const setOn = (code: string, day: string, now = Infinity): number =>
  getLatestOfficialRate(code, Math.min(now, Date.parse(day) + SET_BY)).units;

/** Most banks return one day per request, so for older days the app uses market rates, at least at first. */
const ASKED_BY_DAY = 31 * DAY;

/**
 * All rates that are right for a past day. `midnights` are the midnights in the user's time zones; for long past days the
 * app uses midnight in London.
 */
export function unitsOn(code: string, day: string, ends: readonly number[], now: number): readonly number[] {
  const end = Date.parse(day) + DAY;
  const isOld = code !== 'RUB' && now - end > ASKED_BY_DAY;
  const name = [code, day, isOld, ...ends].join(' ');
  let units = known.get(name);
  units ??= BY_BANK.has(code)
    ? [setOn(code, day), ...(isOld ? [marketAt(code, end)] : [])]
    : [...ends, end].map((moment) => marketAt(code, moment));
  known.set(name, units);
  return units;
}

/**
 * All rates that the app may show now: it requests a bank's rate every three hours and the market's every quarter of an
 * hour.
 */
export function unitsNow(code: string, now: number): readonly number[] {
  if (BY_BANK.has(code)) return [0, 1, 2, 3].map((hours) => getLatestOfficialRate(code, now - hours * HOUR).units);
  return [0, 5, 10, 15, 20].map((minutes) => marketAt(code, now - minutes * MINUTE));
}

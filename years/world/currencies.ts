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
export function marketAt(currency: string, moment: number): number {
  return getUnitsPerDollar(currency, moment - 1000, moment)?.c ?? NaN;
}

/** By this time in UTC every bank has set its rate of the day. */
const SET_BY = 20 * HOUR;

/** Cached, because all days are compared after each visit. */
const known = new Map<string, readonly number[]>();

/** The central bank's rate for a day, as far as it is known at `now`. */
export const setOn = (currency: string, day: string, now = Infinity): number =>
  getLatestOfficialRate(currency, Math.min(now, Date.parse(day) + SET_BY)).units;

/** Most banks return one day per request, so for older days the app uses market rates, at least at first. */
const ASKED_BY_DAY = 31 * DAY;

/**
 * All rates that are right for a past day. `midnights` are the midnights in the user's time zones; for long past days the
 * app uses midnight in London.
 */
export function unitsOn(currency: string, day: string, midnights: readonly number[], now: number): readonly number[] {
  const end = Date.parse(day) + DAY;
  const isOld = currency !== 'RUB' && now - end > ASKED_BY_DAY;
  const name = [currency, day, isOld, ...midnights].join(' ');
  let units = known.get(name);
  units ??= BY_BANK.has(currency)
    ? [setOn(currency, day), ...(isOld ? [marketAt(currency, end)] : [])]
    : [...midnights, end].map((moment) => marketAt(currency, moment));
  known.set(name, units);
  return units;
}

/**
 * All rates that the app may show now: it requests a bank's rate every three hours and the market's every quarter of an
 * hour.
 */
export function unitsNow(currency: string, now: number): readonly number[] {
  if (BY_BANK.has(currency))
    return [0, 1, 2, 3].map((hours) => getLatestOfficialRate(currency, now - hours * HOUR).units);
  return [0, 5, 10, 15, 20].map((minutes) => marketAt(currency, now - minutes * MINUTE));
}

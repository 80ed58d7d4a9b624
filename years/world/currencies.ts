/** Exchange rates of national currencies: the true market rate, and the rates that the app can get from its sources. */
import { getLatestOfficialDollarRate, getDollarRateCandle } from '../../server/simulated/currencies';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;

/**
 * Currencies of which some scenarios add one to the displayed ones. They differ in what their central banks publish:
 * past rates, only today's rate, or none.
 */
export const DISPLAY_CURRENCIES = ['EUR', 'GBP', 'KZT', 'PLN', 'RSD'] as const;
/**
 * Currencies whose past rates the app can get from a central bank in the simulation. For all other currencies it uses
 * market rates.
 */
const CURRENCIES_WITH_BANK_HISTORY: ReadonlySet<string> = new Set(['RUB', 'KZT', 'PLN']);

/** Returns the market rate at a moment, in units per dollar. */
export function getMarketRate(currency: string, moment: number): number {
  return getDollarRateCandle(currency, moment - 1000, moment)?.c ?? NaN;
}

/** The time of day in UTC by which every central bank has set its rate. */
const RATE_SET_BY_MS = 20 * HOUR_MS;

/** Caches the possible rates of past days, because all days are compared after each visit. */
const cachedRates = new Map<string, readonly number[]>();

/** Returns the central bank's rate for a day in units per dollar, or the latest one that was known at `now`. */
export const getOfficialRate = (currency: string, day: string, now = Infinity): number =>
  getLatestOfficialDollarRate(currency, Math.min(now, Date.parse(day) + RATE_SET_BY_MS)).units;

/**
 * How far back the app uses only the central banks' rates. For earlier days it begins with market rates, because most
 * banks return a single day per request. The ruble has no such limit, because its bank returns a whole period at once.
 */
const BANK_HISTORY_MS = 31 * DAY_MS;

/**
 * Returns all rates that are right for a past day, in units per dollar. `midnights` are the moments at which the day
 * ended in the user's time zones. The app may also have used midnight in UTC.
 */
export function listPossibleRates(
  currency: string,
  day: string,
  midnights: readonly number[],
  now: number,
): readonly number[] {
  const end = Date.parse(day) + DAY_MS;
  const isOld = currency !== 'RUB' && now - end > BANK_HISTORY_MS;
  const name = [currency, day, isOld, ...midnights].join(' ');
  let units = cachedRates.get(name);
  units ??= CURRENCIES_WITH_BANK_HISTORY.has(currency)
    ? [getOfficialRate(currency, day), ...(isOld ? [getMarketRate(currency, end)] : [])]
    : [...midnights, end].map((moment) => getMarketRate(currency, moment));
  cachedRates.set(name, units);
  return units;
}

/**
 * Returns all rates that the app may show now. It requests a central bank's rate every three hours and the market's
 * rate every quarter of an hour, so older ones are right too.
 */
export function listPossibleCurrentRates(currency: string, now: number): readonly number[] {
  if (CURRENCIES_WITH_BANK_HISTORY.has(currency))
    return [0, 1, 2, 3].map((hours) => getLatestOfficialDollarRate(currency, now - hours * HOUR_MS).units);
  return [0, 5, 10, 15, 20].map((minutes) => getMarketRate(currency, now - minutes * MINUTE_MS));
}

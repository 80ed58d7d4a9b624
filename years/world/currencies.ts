/** Exchange rates of national currencies: the true market rate, and the rates that the app can get from its sources. */
import { getLatestOfficialDollarRate, getDollarRateCandle } from '../../server/simulated/currencies';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;

/** Currencies whose banks publish past rates, only today's rate, or none. */
export const DISPLAY_CURRENCIES = ['EUR', 'GBP', 'KZT', 'PLN', 'RSD'] as const;
/** Currencies whose banks also publish past rates. The app uses market rates for the others. */
const CURRENCIES_WITH_BANK_HISTORY: ReadonlySet<string> = new Set(['RUB', 'KZT', 'PLN']);

/** The market's rate at a moment, in units per dollar. */
export function getMarketRate(currency: string, moment: number): number {
  return getDollarRateCandle(currency, moment - 1000, moment)?.c ?? NaN;
}

/** By this time in UTC every bank has set its rate of the day. */
const RATE_SET_BY_MS = 20 * HOUR_MS;

/** Cached, because all days are compared after each visit. */
const cachedRates = new Map<string, readonly number[]>();

/** The central bank's rate for a day, as far as it is known at `now`. */
export const getOfficialRate = (currency: string, day: string, now = Infinity): number =>
  getLatestOfficialDollarRate(currency, Math.min(now, Date.parse(day) + RATE_SET_BY_MS)).units;

/** Most banks return one day per request, so for older days the app uses market rates, at least at first. */
const BANK_HISTORY_MS = 31 * DAY_MS;

/**
 * All rates that are right for a past day. `midnights` are the midnights in the user's time zones; for long past days the
 * app uses midnight in London.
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
 * All rates that the app may show now: it requests a bank's rate every three hours and the market's every quarter of an
 * hour.
 */
export function listPossibleCurrentRates(currency: string, now: number): readonly number[] {
  if (CURRENCIES_WITH_BANK_HISTORY.has(currency))
    return [0, 1, 2, 3].map((hours) => getLatestOfficialDollarRate(currency, now - hours * HOUR_MS).units);
  return [0, 5, 10, 15, 20].map((minutes) => getMarketRate(currency, now - minutes * MINUTE_MS));
}

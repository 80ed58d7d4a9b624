/**
 * Past exchange rates from central banks. A rate belongs to the day on which it was set, even if the bank dates it with
 * the next day.
 */
import type { Day } from '../../diary/types';
import { addDays } from '../../foundation/time/days';
import { runJobsInParallel } from '../../market/requests/job-pool';
import { MAX_BANK_HOLIDAY_DAYS } from '../../market/rates/parse-bank-answer';
import { cb } from '../../market/rates/cb';
import { cbr } from '../../market/rates/cbr';
import { forwardFillRates } from './forward-fill-rates';

/**
 * The maximum number of days whose rates are requested one by one; earlier days are left out. Only the Bank of Russia
 * reports a whole period at once.
 */
export const MAX_DAILY_RATE_REQUESTS = 31;
const MAX_PARALLEL_REQUESTS = 3;
/** After this many failures in a row the remaining days aren't requested. */
const MAX_FAILURES = 3;

/**
 * Fetches rates from a mirror of the Bank of Russia, for when the bank itself refuses. The mirror has a page only for
 * days on which a new rate was set. On other days, for example at weekends, the previous rate applies.
 */
async function fetchFromMirror(days: readonly Day[]): Promise<Map<Day, number>> {
  const pages = new Map<Day, Promise<number | null>>();
  const pageOf = (day: Day): Promise<number | null> => {
    const page = pages.get(day) ?? cbr.onDate(day).catch(() => null);
    pages.set(day, page);
    return page;
  };
  const rates = new Map<Day, number>();
  await runJobsInParallel(days, MAX_PARALLEL_REQUESTS, async (day) => {
    for (let back = 0; back <= MAX_BANK_HOLIDAY_DAYS && !rates.has(day); back++) {
      const rate = await pageOf(addDays(day, -back));
      if (rate) rates.set(day, rate);
    }
  });
  return rates;
}

/**
 * Fetches the Bank of Russia's rates with one request. The requested period begins some days before the first day,
 * because that day may be a holiday on which an older rate applies. If the request fails, a mirror is asked for the
 * latest days.
 */
async function fetchRussianRates(days: readonly Day[]): Promise<Map<Day, number>> {
  const [first, last] = [days[0], days.at(-1)];
  if (!first || !last) return new Map();
  const history = cbr.dynamic(addDays(first, -MAX_BANK_HOLIDAY_DAYS), last);
  return history.then(
    (rates) => forwardFillRates(days, rates),
    () => fetchFromMirror(days.slice(-MAX_DAILY_RATE_REQUESTS)),
  );
}

async function fetchDayByDay(code: string, days: readonly Day[]): Promise<Map<Day, number>> {
  const rates = new Map<Day, number>();
  let failures = 0;
  await runJobsInParallel(days.slice(-MAX_DAILY_RATE_REQUESTS), MAX_PARALLEL_REQUESTS, async (day) => {
    const rate = failures < MAX_FAILURES ? await cb.onDate(code, day).catch(() => null) : null;
    if (rate) rates.set(day, rate.value);
    failures = rate ? 0 : failures + 1;
  });
  return rates;
}

/**
 * Fetches a currency's official rates on the given days, which have to be in ascending order. Days without a known rate
 * are missing in the result.
 */
export async function fetchBankExchangeRates(currency: string, days: readonly Day[]): Promise<Map<Day, number>> {
  const datedAhead = cb.P[cb.of(currency)]?.ahead ? 1 : 0;
  const dates = days.map((day) => addDays(day, datedAhead));
  const dated = await (currency === 'RUB' ? fetchRussianRates(dates) : fetchDayByDay(currency, dates));
  return new Map([...dated].map(([date, rate]) => [addDays(date, -datedAhead), rate]));
}

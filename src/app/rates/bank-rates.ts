/** What a dollar cost by the word of a central bank: on each day what was set on it, whatever day that is dated. */
import type { Day } from '../../diary/types';
import { addDays } from '../../foundation/time/days';
import { pool } from '../../market/requests/job-pool';
import { MAX_BANK_HOLIDAY_DAYS } from '../../market/rates/parse-bank-answer';
import { cb } from '../../market/rates/cb';
import { cbr } from '../../market/rates/cbr';
import { forwardFillRates } from './forward-fill-rates';

/** So many days are asked for one by one: the last ones. Of earlier ones only the Bank of Russia tells, all at once. */
export const MAX_DAILY_RATE_REQUESTS = 31;
const AT_ONCE = 3;
/** A bank that failed so often in a row isn't asked for the rest of the days. */
const GIVE_UP = 3;

/**
 * The mirror of the Bank of Russia has a page for each day that has a rate of its own, and answers where the bank refuses.
 * On any other day the one set before holds on: over a weekend, or since last year.
 */
async function mirrored(days: readonly Day[]): Promise<Map<Day, number>> {
  const pages = new Map<Day, Promise<number | null>>();
  const pageOf = (day: Day): Promise<number | null> => {
    const page = pages.get(day) ?? cbr.onDate(day).catch(() => null);
    pages.set(day, page);
    return page;
  };
  const rates = new Map<Day, number>();
  await pool(days, AT_ONCE, async (day) => {
    for (let back = 0; back <= MAX_BANK_HOLIDAY_DAYS && !rates.has(day); back++) {
      const rate = await pageOf(addDays(day, -back));
      if (rate) rates.set(day, rate);
    }
  });
  return rates;
}

/** One request for the whole span. It begins earlier: the first days may be holidays, on which an older rate holds on. */
async function russian(days: readonly Day[]): Promise<Map<Day, number>> {
  const [first, last] = [days[0], days.at(-1)];
  if (!first || !last) return new Map();
  const history = cbr.dynamic(addDays(first, -MAX_BANK_HOLIDAY_DAYS), last);
  return history.then(
    (rates) => forwardFillRates(days, rates),
    () => mirrored(days.slice(-MAX_DAILY_RATE_REQUESTS)),
  );
}

async function dayByDay(code: string, days: readonly Day[]): Promise<Map<Day, number>> {
  const rates = new Map<Day, number>();
  let failures = 0;
  await pool(days.slice(-MAX_DAILY_RATE_REQUESTS), AT_ONCE, async (day) => {
    const rate = failures < GIVE_UP ? await cb.onDate(code, day).catch(() => null) : null;
    if (rate) rates.set(day, rate.value);
    failures = rate ? 0 : failures + 1;
  });
  return rates;
}

/** `days` ascend. One that the bank doesn't tell is missing. */
export async function fetchBankRates(code: string, days: readonly Day[]): Promise<Map<Day, number>> {
  const ahead = cb.P[cb.of(code)]?.ahead ? 1 : 0;
  const dates = days.map((day) => addDays(day, ahead));
  const dated = await (code === 'RUB' ? russian(dates) : dayByDay(code, dates));
  return new Map([...dated].map(([date, rate]) => [addDays(date, -ahead), rate]));
}

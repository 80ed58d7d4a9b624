/** What a dollar officially cost in a currency on past days. */
import type { Day, Ms } from '../../diary/types';
import { longAgo } from '../../foundation/time/age';
import { addDays, diffDays } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { pool } from '../../market/asking/pool';
import { REST_DAYS } from '../../market/rates/bank-answer';
import { cb } from '../../market/rates/cb';
import { cbr, type RateDay } from '../../market/rates/cbr';

/** So many days may be asked for one by one, where a whole span is refused. */
const FEW = 31;
const AT_ONCE = 3;
const PATIENCE = 5 * MINUTE;
const MONTH = 31;
/** A bank that failed so often in a row isn't asked for the rest of the days. */
const GIVE_UP = 3;

/**
 * Each day's rate: the last one set on or before it. Both lists ascend. A day before every rate has none, nor has one
 * long after the last: an answer may break off.
 */
function ratesByDay(days: readonly Day[], history: readonly RateDay[]): Map<Day, number> {
  const rates = new Map<Day, number>();
  let next = 0;
  for (const day of days) {
    while ((history[next]?.d ?? '~') <= day) next += 1;
    const last = history[next - 1];
    if (last && diffDays(last.d, day) <= REST_DAYS) rates.set(day, last.v);
  }
  return rates;
}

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
    for (let back = 0; back <= REST_DAYS && !rates.has(day); back++) {
      const rate = await pageOf(addDays(day, -back));
      if (rate) rates.set(day, rate);
    }
  });
  return rates;
}

let refusedSince: Ms | undefined;

/** A longer span takes the market's closes, but not for a bank that was silent for a moment: they would stay for good. */
async function inReserve(days: readonly Day[], from: Day, to: Day): Promise<Map<Day, number>> {
  if (days.length <= FEW) return mirrored(days);
  refusedSince ??= Date.now();
  return longAgo(refusedSince, PATIENCE) ? ratesByDay(days, await cb.closes('RUB', from, to)) : new Map();
}

/** One request for the whole span. It begins earlier: the first days may be holidays, on which an older rate holds on. */
async function askRatesByDay(code: string, days: readonly Day[]): Promise<Map<Day, number>> {
  const [first, last] = [days[0], days.at(-1)];
  if (!first || !last) return new Map();
  const from = addDays(first, -REST_DAYS);
  try {
    const history = await cb.history(code, from, last);
    if (code === 'RUB') refusedSince = undefined;
    return ratesByDay(days, history);
  } catch (error) {
    const rates = code === 'RUB' ? await inReserve(days, from, last).catch(() => null) : null;
    if (!rates?.size) throw error;
    return rates;
  }
}

async function dayByDay(code: string, days: readonly Day[]): Promise<Map<Day, number>> {
  const rates = new Map<Day, number>();
  let failures = 0;
  await pool(days, AT_ONCE, async (day) => {
    const rate = failures < GIVE_UP ? await cb.onDate(code, day).catch(() => null) : null;
    if (rate) rates.set(day, rate.value);
    failures = rate ? 0 : failures + 1;
  });
  return rates;
}

/**
 * A bank that keeps its past rates tells them day by day, a month of them at most. What is left comes with one request:
 * the ruble's from its bank as well, any other as the market's closes.
 */
export async function officialRates(code: string, days: readonly Day[]): Promise<Map<Day, number>> {
  const byDay = days.length <= (code === 'RUB' ? 1 : MONTH) && cb.P[cb.of(code)]?.onDate;
  const rates = await dayByDay(code, byDay ? days : []);
  const left = days.filter((day) => !rates.has(day));
  return new Map([...rates, ...(await askRatesByDay(code, left).catch(() => []))]);
}

/** The official rates of finished days. */
import { engine } from '../../diary/engine';
import type { Amounts, Day } from '../../diary/types';
import { cb } from '../../market/rates/cb';
import { pool } from '../../market/asking/pool';
import { ratesByDay } from '../rates/rates-by-day';
import { addDays } from '../../foundation/time/days';

const DAYS_BEFORE = 10;
const AT_ONCE = 3;
/** A bank that failed so often in a row isn't asked for the rest of the days. */
const GIVE_UP = 3;

export interface DayRates {
  fx: number | null;
  fxs: Amounts | null;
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
 * A bank that keeps its past rates tells them day by day. What is left comes with one request: the ruble's from its
 * bank as well, any other as the market's closes.
 */
export async function officialRates(code: string, days: readonly Day[]): Promise<Map<Day, number>> {
  const byDay = code === 'RUB' ? days.length === 1 : Boolean(cb.P[cb.of(code)]?.onDate);
  const rates = await dayByDay(code, byDay ? days : []);
  const left = days.filter((day) => !rates.has(day));
  const [first, last] = [left[0], left.at(-1)];
  if (!first || !last) return rates;
  const history = await cb.history(code, addDays(first, -DAYS_BEFORE), last).catch(() => []);
  return new Map([...rates, ...ratesByDay(left, history)]);
}

/** Currencies counted by their central bank; the ruble also while no other rate of it is known. */
function officialCodes(now: Amounts | null): string[] {
  return engine
    .fiatCodes()
    .filter((code) =>
      code === 'RUB' ? engine.fxSrc(code) === 'cbr' || !engine.fxNow() : engine.fxSrc(code) === 'cbr' && now?.[code],
    );
}

/** Asked for all days at once. Where a bank doesn't answer, the rates of now stand. */
export async function ratesOfDays(days: readonly Day[]): Promise<(day: Day) => DayRates> {
  const fx = engine.fxNow();
  const now = engine.ratesNow();
  const official = new Map(
    await Promise.all(officialCodes(now).map(async (code) => [code, await officialRates(code, days)] as const)),
  );
  return (day) => {
    const fxs: Amounts = Object.assign(Object.create(null), now);
    for (const [code, rates] of official) {
      const rate = rates.get(day);
      if (rate && code !== 'RUB') fxs[code] = rate;
    }
    return { fx: official.get('RUB')?.get(day) ?? fx, fxs: Object.keys(fxs).length > 0 ? fxs : null };
  };
}

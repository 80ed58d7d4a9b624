/** The official rates of finished days. */
import { engine } from '../../diary/engine';
import type { Amounts, Day } from '../../diary/types';
import { util } from '../../foundation/util';
import { cb } from '../../market/cb';
import type { RateDay } from '../../market/cbr';
import { ratesByDay } from '../rates/rates-by-day';

const DAYS_BEFORE = 10;

export interface DayRates {
  fx: number | null;
  fxs: Amounts | null;
}

/** One day is the bank's own to tell; a span comes with one request. */
async function history(code: string, first: Day, last: Day): Promise<RateDay[]> {
  if (first === last) return [{ d: first, v: (await cb.onDate(code, first)).value }];
  return cb.history(code, util.addDays(first, -DAYS_BEFORE), last);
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
  const [first, last] = [days[0], days.at(-1)];
  const official = new Map<string, Map<Day, number>>();
  if (first && last) {
    await Promise.all(
      officialCodes(now).map(async (code) => {
        const known = await history(code, first, last).catch(() => []);
        official.set(code, ratesByDay(days, known));
      }),
    );
  }
  return (day) => {
    const fxs: Amounts = Object.assign(Object.create(null), now);
    for (const [code, rates] of official) {
      const rate = rates.get(day);
      if (rate && code !== 'RUB') fxs[code] = rate;
    }
    return { fx: official.get('RUB')?.get(day) ?? fx, fxs: Object.keys(fxs).length > 0 ? fxs : null };
  };
}

/** The rates of finished days. */
import { engine } from '../../diary/engine';
import type { Amounts, Day, Offers } from '../../diary/types';
import { cb } from '../../market/rates/cb';
import { pool } from '../../market/asking/pool';
import { askRatesByDay } from '../rates/rates-by-day';

const AT_ONCE = 3;
const MONTH = 31;
/** A bank that failed so often in a row isn't asked for the rest of the days. */
const GIVE_UP = 3;

/** The ruble's have fields of their own. */
export interface DayRates {
  fx: number | null;
  fxBuy: number | null;
  fxs: Amounts | null;
  fxb: Amounts | null;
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

/** An own rate is the person's word for every day. */
function ownRates(codes: readonly string[], now: Readonly<Amounts>): Amounts {
  const byHand = codes.filter((code) => engine.fiatCfg(code).src === 'manual' && now[code]);
  return Object.fromEntries(byHand.map((code) => [code, now[code] ?? 0]));
}

/**
 * Asked for all days at once. `offered` holds what the exchangers themselves said on a day; every other day takes its
 * official rate. One that can't be had yet stays open: the rate of now belongs to none of them.
 */
export async function ratesOfDays(
  days: readonly Day[],
  offered: ReadonlyMap<Day, Offers> = new Map(),
): Promise<(day: Day) => DayRates> {
  const codes = engine.fiatCodes();
  const now: Amounts = Object.assign(Object.create(null), engine.ratesNow(), { RUB: engine.fxNow() ?? 0 });
  const own = ownRates(codes, now);
  const coins = Object.fromEntries(Object.entries(now).filter(([code]) => !codes.includes(code)));
  const official = new Map(
    await Promise.all(
      codes
        .filter((code) => !own[code])
        .map(async (code) => {
          const silent = days.filter((day) => !offered.get(day)?.sell[code]);
          return [code, await officialRates(code, silent)] as const;
        }),
    ),
  );
  return (day) => {
    const { sell, buy } = offered.get(day) ?? { sell: {}, buy: {} };
    const fxs: Amounts = Object.assign(Object.create(null), coins);
    for (const code of codes) {
      const rate = sell[code] ?? own[code] ?? official.get(code)?.get(day);
      if (rate) fxs[code] = rate;
    }
    const { RUB: fx = null, ...others } = fxs;
    const { RUB: fxBuy = null, ...othersBuy } = buy;
    return { fx, fxBuy, fxs: orNull(others), fxb: orNull(othersBuy) };
  };
}

function orNull(rates: Amounts): Amounts | null {
  return Object.keys(rates).length > 0 ? rates : null;
}

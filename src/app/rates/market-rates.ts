/** What the market paid for a dollar at the end of past days. */
import { type KnownRate, NOT_OVER } from '../../diary/days/known';
import type { Day } from '../../diary/types';
import { addDays, dayEndMs, dayNow, dayStartMs } from '../../foundation/time/days';
import { DAY, HOUR } from '../../foundation/time/durations';
import { lengthOf } from '../../market/bars/timeframes';
import { REST_DAYS } from '../../market/rates/bank-answer';
import { cb } from '../../market/rates/cb';
import { yahoo } from '../../market/shares/yahoo';
import { ratesByDay } from './rates-by-day';

/** Of so many days the market tells every hour, and a day ends with the person's own midnight. Of earlier ones it is London's. */
const DAYS_OF_HOURS = 31;
/** Longer than a weekend with its holidays. */
const CLOSURE = 5 * DAY;

/** Nothing is traded then, so the last price stays. */
const isWeekend = (moment: number): boolean => [0, 6].includes(new Date(moment - 1).getUTCDay());

async function byHours(code: string, days: readonly Day[]): Promise<Map<Day, KnownRate>> {
  const [first, last] = [days[0], days.at(-1)];
  const rates = new Map<Day, KnownRate>();
  if (!first || !last) return rates;
  // In some places midnight lies within an hour.
  const tf = days.every((day) => dayEndMs(day) % HOUR === 0) ? '1h' : '15m';
  const length = lengthOf(tf);
  const rows = await yahoo.history(`${code}=X`, tf, dayStartMs(first) - CLOSURE, dayEndMs(last) + CLOSURE);
  for (const day of days) {
    const end = dayEndMs(day);
    const place = rows.findLastIndex(([t]) => t + length <= end);
    const [t, , , , rate] = rows[place] ?? [];
    if (!t || !rate || end - t > CLOSURE) continue;
    const isSettled = place + 1 < rows.length || t + 2 * length > end || isWeekend(end);
    rates.set(day, { rate, away: isSettled ? 0 : NOT_OVER });
  }
  return rates;
}

/** In London a day may end hours later. */
const isOver = (day: Day): boolean => Date.parse(day) + DAY <= Date.now();

async function byDays(code: string, days: readonly Day[]): Promise<Map<Day, KnownRate>> {
  const [first, last] = [days[0], days.at(-1)];
  if (!first || !last) return new Map();
  const closes = ratesByDay(days, await cb.closes(code, addDays(first, -REST_DAYS), last));
  return new Map([...closes].map(([day, rate]) => [day, { rate, away: isOver(day) ? 0 : NOT_OVER }]));
}

/** `days` ascend. One that nobody tells is missing. */
export async function marketRates(code: string, days: readonly Day[]): Promise<Map<Day, KnownRate>> {
  const since = addDays(dayNow(), -DAYS_OF_HOURS);
  const recent = await byHours(
    code,
    days.filter((day) => day >= since),
  ).catch(() => new Map<Day, KnownRate>());
  const left = days.filter((day) => !recent.has(day));
  return new Map([...recent, ...(await byDays(code, left).catch(() => []))]);
}

import type { Day } from '../../diary/types';
import { addDays } from '../../foundation/time/days';
import { REST_DAYS } from '../../market/rates/bank-answer';
import { cb } from '../../market/rates/cb';
import type { RateDay } from '../../market/rates/cbr';

/** Each day's rate: the last one set on or before it. Both lists ascend; a day before every rate has none. */
function ratesByDay(days: readonly Day[], history: readonly RateDay[]): Map<Day, number> {
  const rates = new Map<Day, number>();
  let next = 0;
  for (const day of days) {
    while ((history[next]?.d ?? '~') <= day) next += 1;
    const last = history[next - 1];
    if (last) rates.set(day, last.v);
  }
  return rates;
}

/** One request for the whole span. It begins earlier: the first days may be holidays, on which an older rate holds on. */
export async function askRatesByDay(code: string, days: readonly Day[]): Promise<Map<Day, number>> {
  const [first, last] = [days[0], days.at(-1)];
  if (!first || !last) return new Map();
  return ratesByDay(days, await cb.history(code, addDays(first, -REST_DAYS), last));
}

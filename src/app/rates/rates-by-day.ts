import type { Day } from '../../diary/types';
import type { RateDay } from '../../market/rates/cbr';

/** Each day's rate: the last one set on or before it. Both lists ascend; a day before every rate has none. */
export function ratesByDay(days: readonly Day[], history: readonly RateDay[]): Map<Day, number> {
  const rates = new Map<Day, number>();
  let next = 0;
  for (const day of days) {
    while ((history[next]?.d ?? '~') <= day) next += 1;
    const last = history[next - 1];
    if (last) rates.set(day, last.v);
  }
  return rates;
}

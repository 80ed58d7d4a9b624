import type { Day } from '../../diary/types';
import { diffDays } from '../../foundation/time/days';
import { MAX_BANK_HOLIDAY_DAYS } from '../../market/rates/parse-bank-answer';
import type { DailyRate } from '../../market/rates/cbr';

/**
 * Each day's rate: the last one set on or before it. Both lists ascend. A day before every rate has none, nor has one
 * long after the last: an answer may break off.
 */
export function forwardFillRates(days: readonly Day[], history: readonly DailyRate[]): Map<Day, number> {
  const rates = new Map<Day, number>();
  let next = 0;
  for (const day of days) {
    while ((history[next]?.d ?? '~') <= day) next += 1;
    const last = history[next - 1];
    if (last && diffDays(last.d, day) <= MAX_BANK_HOLIDAY_DAYS) rates.set(day, last.v);
  }
  return rates;
}

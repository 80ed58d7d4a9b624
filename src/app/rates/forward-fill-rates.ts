import type { Day } from '../../diary/types';
import { diffDays } from '../../foundation/time/days';
import { MAX_BANK_HOLIDAY_DAYS } from '../../market/rates/parse-bank-answer';
import type { DailyRate } from '../../market/rates/cbr';

/**
 * Gives each day the last rate that was set on or before it. Both lists are in ascending order. A day has no rate if it
 * is before all of them, or long after the last one, because a response may be incomplete.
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

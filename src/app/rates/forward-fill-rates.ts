import type { Day } from '../../diary/types';
import { countDaysBetween } from '../../foundation/time/days';
import { MAX_BANK_HOLIDAY_DAYS } from '../../market/rates/parse-bank-answer';
import type { DailyRate } from '../../market/rates/cbr';

/**
 * Returns for each day the latest rate that was set on or before it. Both lists must be in ascending order. A day is
 * missing in the result if it has no earlier rate, or if that rate is too old even for bank holidays: the response is
 * then probably incomplete.
 */
export function forwardFillRates(days: readonly Day[], history: readonly DailyRate[]): Map<Day, number> {
  const rates = new Map<Day, number>();
  let next = 0;
  for (const day of days) {
    while ((history[next]?.d ?? '~') <= day) next += 1;
    const last = history[next - 1];
    if (last && countDaysBetween(last.d, day) <= MAX_BANK_HOLIDAY_DAYS) rates.set(day, last.v);
  }
  return rates;
}

/**
 * Finds the day on which the diary begins: the first day with a known portfolio value, or the day of the first
 * operation if that is earlier. Also tells the user if operations are older than the first known value.
 */
import { engine } from '../../diary/engine';
import type { Day } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { formatDate } from '../../foundation/time/date-text';
import { state } from '../state';

/**
 * The first day for which the portfolio's value is known, or the day of the first operation if that is earlier. Today
 * if the diary has neither.
 */
export function findFirstDiaryDay(): Day {
  return (engine.get()?.ops ?? []).reduce((first, { d }) => (d < first ? d : first), engine.firstDate());
}

/**
 * Explains to the user that some operations are older than the first day with a known portfolio value. Null if there
 * are no such operations, if the displayed period begins after that day, or while today's change isn't known yet.
 */
export function explainOperationsBeforeFirstValuedDay(periodStart?: Day | null): string | null {
  const firstValuedDay = engine.firstDate();
  if (state.catchingUp || (periodStart && periodStart > firstValuedDay)) return null;
  const firstOperationDay = findFirstDiaryDay();
  if (firstOperationDay >= firstValuedDay) return null;
  return T('Операции есть с {a}, а стоимость по дням посчитана с {b}.', {
    a: formatDate(firstOperationDay),
    b: formatDate(firstValuedDay),
  });
}

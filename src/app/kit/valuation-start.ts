/** Operations may go further back than the days that are valued: whoever counts days says from which one on. */
import { engine } from '../../diary/engine';
import type { Day } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { fmtDate } from '../../foundation/time/date-text';
import { state } from '../state';

export function findFirstOperationDay(): Day {
  return (engine.get()?.ops ?? []).reduce((first, { d }) => (d < first ? d : first), engine.firstDate());
}

/** Null when every day since the first operation is valued, or when the period begins later. */
export function describeValuationStart(from?: Day | null): string | null {
  const valued = engine.firstDate();
  if (state.catchingUp || (from && from > valued)) return null;
  const entered = findFirstOperationDay();
  if (entered >= valued) return null;
  return T('Операции есть с {a}, а стоимость по дням посчитана с {b}.', { a: fmtDate(entered), b: fmtDate(valued) });
}

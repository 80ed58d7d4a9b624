/**
 * Checks whether an operation that is about to be saved leaves too few units for later operations. If so, asks the user
 * whether to save it anyway.
 */
import { engine } from '../../diary/engine';
import { UNIT_TOLERANCE, type Shortfall } from '../../diary/figures/shortfalls';
import type { NewOperation, Operation } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { T } from '../../foundation/i18n';
import { getToday } from '../../foundation/time/days';
import { formatDate } from '../../foundation/time/date-text';
import { formatQuantity } from '../../foundation/text/numbers';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { type OperationContext, getUnitsInLedger } from './operation-draft';
import { getAssetTickerOrId } from './asset-ticker';

/**
 * Returns the units that later operations would lack because of this one. What is already missing right after the
 * operation itself is left out, because the form reports it separately.
 */
export function findLaterShortfalls(
  operation: Operation,
  { before, catsOn }: Pick<OperationContext, 'before' | 'catsOn'>,
): Shortfall[] {
  const { list } = engine.opEffects(operation);
  const getRemainingUnits = ({ cat, id }: Shortfall): number => {
    const changes = list.filter((change) => change.id === id && (cat === null || change.cat === cat));
    return getUnitsInLedger(before, id, cat) + sum(changes, ({ dq }) => dq);
  };
  return engine
    .shortfallsWith(operation, catsOn)
    .filter((shortfalls) => shortfalls.units > Math.max(0, -getRemainingUnits(shortfalls)) + UNIT_TOLERANCE);
}

/** Lists the missing units with their categories and periods. */
export function describeShortfalls(shortfalls: readonly Shortfall[]): string {
  return shortfalls
    .map(({ cat, id, units, from, to }) => {
      const place = cat === null ? '' : `«${T(cat)}»: `;
      const days = [...new Set([from, to ?? getToday()])].map((day) => formatDate(day, 'num'));
      return `${place}${formatQuantity(units)}\u00a0${getAssetTickerOrId(id)} (${days.join('\u00a0– ')})`;
    })
    .join(', ');
}

/**
 * If the operation leaves later ones without enough units, asks the user whether to save it. Returns null when nothing
 * is missing.
 */
export function confirmLaterShortfalls(operation: NewOperation, context: OperationContext): Promise<boolean> | null {
  const shortfalls = findLaterShortfalls({ ...operation, id: operation.id ?? '', t: operation.t ?? 0 }, context);
  if (shortfalls.length === 0) return null;
  const text = T('Для более поздних операций не хватит: {l}.', { l: describeShortfalls(shortfalls) });
  return askToConfirm(T('Сохранить операцию?'), text, T('Сохранить'));
}

/**
 * A linked account corrects the quantity of a coin by an operation that sets it, for example to 5 units. If the
 * portfolio no longer follows the account and the user adds an earlier purchase of 2 units, this operation would still
 * set the quantity to 5 and so cancel the purchase. Therefore each such correction is converted to an income, a loss, a
 * deposit or a withdrawal of the units by which it had changed the quantity.
 */
import { getToday } from '../../foundation/time/days';
import { DiaryIndex } from '../document/diary-index';
import type { Diary, LedgerEntry, Operation } from '../types';
import { UNIT_EPSILON, getNetUnitChange } from './allocation';
import { replayLedger } from './ledger';

/** Whether a correction was made by a linked account and not by the user. */
export const isAccountCorrection = ({ api, type }: Operation): boolean => api === 'adjust' && type === 'adjust';

function convertCorrection({ value: _, asFlow, ...op }: Operation, units: number, { moves }: LedgerEntry): Operation {
  const [more, less] = asFlow ? (['deposit', 'withdraw'] as const) : (['income', 'loss'] as const);
  if (units > 0) return { ...op, type: more, qty: units };
  const cat = moves[0]?.from;
  return { ...op, type: less, qty: -units, ...(cat && { cat }) };
}

/**
 * Returns the diary's operations, with each correction by a linked account converted to an income, a loss, a deposit or
 * a withdrawal. Corrections that changed nothing are left out. `getOriginalUnitChange` returns by how many units a
 * correction changed the holding when it was made. If it returns undefined, the change is calculated from the diary's
 * current operations.
 */
export function convertAccountCorrectionsToUnitChanges(
  doc: Diary,
  getOriginalUnitChange: (correction: Operation) => number | undefined = () => undefined,
): Operation[] {
  if (!doc.ops.some(isAccountCorrection)) return doc.ops;
  const { steps } = replayLedger(new DiaryIndex(doc), getToday());
  const entries = new Map(steps.flatMap((step) => step.entries.map((entry) => [entry.op.id, entry])));
  return doc.ops.flatMap((op) => {
    if (!isAccountCorrection(op)) return op;
    const entry = entries.get(op.id) ?? { op, flow: 0, moves: [] };
    const units = getOriginalUnitChange(op) ?? getNetUnitChange(entry.moves, op.asset ?? '');
    return Math.abs(units) > UNIT_EPSILON ? convertCorrection(op, units, entry) : [];
  });
}

/**
 * Converts the corrections that a linked account made in a portfolio that no longer follows this account. They set a
 * quantity, so they would cancel whatever the user adds before them. Each becomes an income, a loss, a deposit or a
 * withdrawal of the units that it had changed.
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

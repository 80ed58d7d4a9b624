/**
 * Differences between an account and the diary. A correction sets a coin's quantity to that of the account. If earlier
 * operations change, this quantity is adjusted, so that the correction still adds or removes the same number of units.
 */
import { createAmounts, copyAllocation } from '../../diary/document/computed-diary';
import { DiaryIndex } from '../../diary/document/diary-index';
import { applyOperation } from '../../diary/ledger/apply-operation';
import { isAccountCorrection } from '../../diary/ledger/convert-account-corrections';
import { listSortedOperations } from '../../diary/ledger/ledger';
import type { Amounts, Diary, LedgerState, Operation } from '../../diary/types';
import { getQuantityRoundingTolerance } from '../connection/coins';

/**
 * How many units more the account had than the diary, by the id of the correction that found the difference. Negative
 * if the account had fewer.
 */
export type DiscrepancyByCorrection = Map<Operation['id'], number>;

function replayOps(
  doc: Diary,
  ops: Operation[],
  onCorrection: (correction: Operation, held: number) => Operation,
): LedgerState {
  const index = new DiaryIndex({ ...doc, ops });
  const state = { q: createAmounts(), alloc: copyAllocation({}) };
  for (const op of listSortedOperations(index.doc))
    applyOperation(index, isAccountCorrection(op) ? onCorrection(op, state.q[op.asset ?? ''] ?? 0) : op, state);
  return state;
}

/**
 * Replays the operations. Returns how many units each balance correction adds or removes, and the holdings after all
 * operations.
 */
export function calculateUnitChangesOfCorrections(
  doc: Diary,
  ops = doc.ops,
): { found: DiscrepancyByCorrection; units: Amounts } {
  const discrepancies: DiscrepancyByCorrection = new Map();
  const { q: units } = replayOps(doc, ops, (op, held) => {
    discrepancies.set(op.id, Number(op.value) - held);
    return op;
  });
  return { found: discrepancies, units };
}

/**
 * Adjusts the balance corrections after earlier operations have changed. A correction stores the resulting quantity of
 * a coin. This quantity is recalculated, so that the correction adds or removes as many units as `discrepancies`
 * contains for it. Corrections that aren't in `discrepancies` stay unchanged.
 */
export function recalculateCorrectionQuantities(
  doc: Diary,
  ops: Operation[],
  discrepancies: DiscrepancyByCorrection,
): Operation[] {
  if (!ops.some(isAccountCorrection)) return ops;
  const changed = new Map<Operation, Operation>();
  replayOps(doc, ops, (op, held) => {
    const value = held + (discrepancies.get(op.id) ?? NaN);
    // A tiny rounding difference isn't a change.
    if (!(Math.abs(value - Number(op.value)) > getQuantityRoundingTolerance(value))) return op;
    const correction = { ...op, value };
    changed.set(op, correction);
    return correction;
  });
  return ops.map((op) => changed.get(op) ?? op);
}

/**
 * Updates the difference between the account and the diary that is stored in each balance correction. The stored
 * difference later shows whether the account has changed or another device has changed the operations. Corrections from
 * older versions of the app have no stored difference and don't get one.
 */
export function storeDiscrepanciesInCorrections(ops: Operation[], discrepancies: DiscrepancyByCorrection): Operation[] {
  return ops.map((op) => {
    const qty = discrepancies.get(op.id);
    if (qty === undefined || op.qty === undefined || Math.abs(qty - op.qty) <= getQuantityRoundingTolerance(qty))
      return op;
    return { ...op, qty };
  });
}

/**
 * A correction stores the quantity that the account had. What it has found is the difference to the diary of its moment:
 * that stays when the journal before it changes, and the quantity follows.
 */
import { createAmounts, copyAllocation } from '../../diary/document/computed-diary';
import { DiaryIndex } from '../../diary/document/diary-index';
import { applyOp } from '../../diary/ledger/apply-operation';
import { isAccountCorrection } from '../../diary/ledger/resolve-corrections';
import { opsSorted } from '../../diary/ledger/ledger';
import type { Amounts, Diary, LedgerState, Operation } from '../../diary/types';
import { getDustThreshold } from '../link/coins';

/** The units that the account had more than the diary, by the correction's id; in the ledger's order. */
export type Discrepancies = Map<Operation['id'], number>;

function walk(doc: Diary, ops: Operation[], meet: (correction: Operation, held: number) => Operation): LedgerState {
  const index = new DiaryIndex({ ...doc, ops });
  const state = { q: createAmounts(), alloc: copyAllocation({}) };
  for (const op of opsSorted(index.doc))
    applyOp(index, isAccountCorrection(op) ? meet(op, state.q[op.asset ?? ''] ?? 0) : op, state);
  return state;
}

/** With the units that the diary comes to. */
export function findDiscrepancies(doc: Diary, ops = doc.ops): { found: Discrepancies; units: Amounts } {
  const found: Discrepancies = new Map();
  const { q: units } = walk(doc, ops, (op, held) => {
    found.set(op.id, Number(op.value) - held);
    return op;
  });
  return { found, units };
}

/** The operations, with the quantities that make each correction find what it is said to have found. */
export function applyDiscrepancies(doc: Diary, ops: Operation[], found: Discrepancies): Operation[] {
  if (!ops.some(isAccountCorrection)) return ops;
  const anew = new Map<Operation, Operation>();
  walk(doc, ops, (op, held) => {
    const value = held + (found.get(op.id) ?? NaN);
    // A rest of the arithmetic is no other quantity.
    if (!(Math.abs(value - Number(op.value)) > getDustThreshold(value))) return op;
    const correction = { ...op, value };
    anew.set(op, correction);
    return correction;
  });
  return ops.map((op) => anew.get(op) ?? op);
}

/**
 * A correction also says what it has found, so that a journal which another device has changed meanwhile can be told from
 * a real difference. An earlier version's doesn't.
 */
export function recordDiscrepancies(ops: Operation[], found: Discrepancies): Operation[] {
  return ops.map((op) => {
    const qty = found.get(op.id);
    if (qty === undefined || op.qty === undefined || Math.abs(qty - op.qty) <= getDustThreshold(qty)) return op;
    return { ...op, qty };
  });
}

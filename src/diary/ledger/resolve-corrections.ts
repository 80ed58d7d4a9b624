/**
 * The operations of a portfolio that no longer follows an account. Its corrections set a quantity, so they would swallow
 * what the person enters before them: each becomes the income, the loss, the deposit or the withdrawal that it had found.
 */
import { dayNow } from '../../foundation/time/days';
import { DocIndex } from '../document/doc-index';
import type { Diary, LedgerEntry, Op } from '../types';
import { DUST, unitChange } from './allocation';
import { walkLedger } from './ledger';

/** One that the account has made, and no person. */
export const isCorrection = ({ api, type }: Op): boolean => api === 'adjust' && type === 'adjust';

function found({ value: _, asFlow, ...op }: Op, units: number, { moves }: LedgerEntry): Op {
  const [more, less] = asFlow ? (['deposit', 'withdraw'] as const) : (['income', 'loss'] as const);
  if (units > 0) return { ...op, type: more, qty: units };
  const cat = moves[0]?.from;
  return { ...op, type: less, qty: -units, ...(cat && { cat }) };
}

/** `told`: where the journal has changed since, a correction itself knows what it had found. */
export function resolveCorrections(doc: Diary, told: (correction: Op) => number | undefined = () => undefined): Op[] {
  if (!doc.ops.some(isCorrection)) return doc.ops;
  const { steps } = walkLedger(new DocIndex(doc), dayNow());
  const entries = new Map(steps.flatMap((step) => step.entries.map((entry) => [entry.op.id, entry])));
  return doc.ops.flatMap((op) => {
    if (!isCorrection(op)) return op;
    const entry = entries.get(op.id) ?? { op, flow: 0, moves: [] };
    const units = told(op) ?? unitChange(entry.moves, op.asset ?? '');
    return Math.abs(units) > DUST ? found(op, units, entry) : [];
  });
}

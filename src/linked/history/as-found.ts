/**
 * The operations of a portfolio that no longer follows its account. A correction sets a quantity, so it would swallow what
 * the person then enters before it: it becomes the income, the loss, the deposit or the withdrawal that it had found.
 */
import { DUST } from '../../diary/ledger/allocation';
import type { Diary, Op } from '../../diary/types';
import { findingsOf, isCorrection } from './findings';

function found({ value: _, asFlow, ...op }: Op, units: number): Op {
  const [more, less] = asFlow ? (['deposit', 'withdraw'] as const) : (['income', 'loss'] as const);
  return { ...op, type: units > 0 ? more : less, qty: Math.abs(units) };
}

export function asFound(doc: Diary): Op[] {
  const { found: findings } = findingsOf(doc);
  return doc.ops.flatMap((op) => {
    if (!isCorrection(op)) return op;
    const units = findings.get(op.id) ?? 0;
    return Math.abs(units) > DUST ? found(op, units) : [];
  });
}

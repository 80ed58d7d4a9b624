/**
 * Keeps the user's edits of inflow amounts when the edited operations disappear because the linked account was read
 * again. Each edit becomes a separate entry on the same day.
 */
import { DiaryIndex } from '../../diary/document/diary-index';
import { getInflowCorrections } from '../../diary/ledger/flows';
import { replayLedger } from '../../diary/ledger/ledger';
import type { Diary, Operation } from '../../diary/types';
import { getDayOfMoment } from '../../foundation/time/clock';

const getEditKey = ({ id }: Operation): string => `op:${id}`;

/**
 * Keeps the inflow amounts that the user has edited for operations that no longer exist after the account was read.
 * Each of these edits becomes a separate entry on the operation's day. The entry's amount is the edited amount less the
 * calculated one. `previousOps` are the operations before the account was read.
 */
export function keepInflowEditsOfRemovedOperations(doc: Diary, previousOps: Operation[], readAt: number): void {
  const { items, extra } = getInflowCorrections(doc);
  if (Object.keys(items).length === 0) return;
  const keptOps = new Set(doc.ops.map(({ id }) => id));
  const removedOps = previousOps.filter((op) => Object.hasOwn(items, getEditKey(op)) && !keptOps.has(op.id));
  if (removedOps.length === 0) return;
  const { steps } = replayLedger(new DiaryIndex({ ...doc, ops: previousOps }), getDayOfMoment(readAt));
  const flows = new Map(steps.flatMap(({ entries }) => entries.map(({ op, flow }) => [op.id, flow])));
  for (const op of removedOps) {
    const { id, d, t, note = '' } = op;
    extra.push({ id, d, t, note, v: (items[getEditKey(op)] ?? 0) - (flows.get(id) ?? 0) });
    delete items[getEditKey(op)];
  }
}

/**
 * Finds the stakes that ended because their units were withdrawn. Such a stake stores the time of the withdrawal as the
 * time of its end, so that the stake can resume when the withdrawal is deleted. A stake that the user has ended stays
 * ended.
 */
import type { ComputedDiary } from '../document/computed-diary';
import { DiaryIndex } from '../document/diary-index';
import { getNetUnitChange } from '../ledger/allocation';
import { replayLedger } from '../ledger/ledger';
import type { Day, Operation, Stake } from '../types';

/**
 * When the user removes units from the portfolio and too few remain for a stake, the stake ends together with this
 * withdrawal (`forms/holdings/write-off.ts`). If the user later edits or deletes the withdrawal and at least this share
 * of the withdrawn units is back, the stake resumes. The value is slightly less than 1 to allow for rounding errors.
 */
const FULL_RETURN_SHARE = 1 - 1e-9;

/**
 * The units that withdrawals removed when a stake ended, by operation id. There are several withdrawals if the units
 * were in several categories.
 */
function sumUnitsWithdrawnAtEnd({ asset, endedAt }: Stake, { ledger }: ComputedDiary): Map<string, number> {
  const unitsByOperation = ledger.steps
    .flatMap(({ entries }) => entries.filter(({ op }) => op.type === 'withdraw' && op.t === endedAt))
    .map(({ op, moves }) => [op.id, -getNetUnitChange(moves, asset)] as const);
  return new Map(unitsByOperation.filter(([, units]) => units > 0));
}

export function isStakeEndedByWithdrawal(computed: ComputedDiary, stake: Stake, { id, t }: Operation): boolean {
  return Boolean(stake.ended) && stake.endedAt === t && sumUnitsWithdrawnAtEnd(stake, computed).has(id);
}

/**
 * Returns all stakes of the diary after an operation was edited, or deleted if `editedOperation` is null. If the
 * operation was the withdrawal that ended a stake, the stake resumes when all withdrawn units are back. Otherwise the
 * stake stays ended, and its end moves to the day and time of the edited withdrawal. A stake that was ended by several
 * withdrawals together isn't changed.
 */
export function getAllStakesAfterOperationEdit(
  computed: ComputedDiary,
  operationId: string,
  editedOperation: Operation | null,
  today: Day,
): Stake[] {
  const { doc, index, ledger } = computed;
  const before = doc.ops.find((op) => op.id === operationId);
  const ended = new Set(before && doc.stakes.filter((stake) => isStakeEndedByWithdrawal(computed, stake, before)));
  if (ended.size === 0) return doc.stakes;
  const ops = doc.ops.flatMap((op) => (op.id === operationId ? (editedOperation ?? []) : op));
  const after = replayLedger(new DiaryIndex({ ...doc, ops }, index), today, ledger).finalState.q;
  return doc.stakes.map((stake) => {
    const taken = ended.has(stake) ? sumUnitsWithdrawnAtEnd(stake, computed) : null;
    if (taken?.size !== 1) return stake;
    const { ended: day, endedAt, ...running } = stake;
    const back = (after[stake.asset] ?? 0) - (ledger.finalState.q[stake.asset] ?? 0);
    return back < (taken.get(operationId) ?? 0) * FULL_RETURN_SHARE
      ? { ...running, ended: editedOperation?.d ?? day, endedAt: editedOperation?.t ?? endedAt }
      : running;
  });
}

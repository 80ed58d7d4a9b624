/**
 * A stake may end because its units were withdrawn. Its end then has the time of the withdrawal, so that deleting the
 * withdrawal resumes the stake. A stake that the user has ended stays ended, whatever happens to the operation that
 * removed its units.
 */
import type { ComputedDiary } from '../document/computed-diary';
import { DiaryIndex } from '../document/diary-index';
import { getNetUnitChange } from '../ledger/allocation';
import { replayLedger } from '../ledger/ledger';
import type { Day, Operation, Stake } from '../types';

/**
 * An ended stake resumes when an edit of its withdrawal returns at least this share of the withdrawn units. Slightly
 * less than 1, to allow for rounding errors.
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

/** Whether a stake ended together with this withdrawal. */
export function isStakeEndedByWithdrawal(computed: ComputedDiary, stake: Stake, { id, t }: Operation): boolean {
  return Boolean(stake.ended) && stake.endedAt === t && sumUnitsWithdrawnAtEnd(stake, computed).has(id);
}

/**
 * All stakes of the diary as they are after an operation was edited, or deleted if `editedOperation` is null. If the
 * operation was the withdrawal that ended a stake, and all withdrawn units are back, the stake resumes. If they aren't
 * back, the stake's end takes on the withdrawal's new time. It keeps its day, because the rewards up to that day were
 * withdrawn, too. A stake that ended with several withdrawals doesn't change.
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
      ? { ...running, ended: day, endedAt: editedOperation?.t ?? endedAt }
      : running;
  });
}

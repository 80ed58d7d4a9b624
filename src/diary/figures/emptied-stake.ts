/**
 * Finds the operation that removed a stake's units from the portfolio. The stake may continue outside the portfolio, so
 * only the user knows whether it has ended.
 */
import type { ComputedDiary } from '../document/computed-diary';
import { getOrCompute } from '../document/get-or-compute';
import { getNetUnitChange } from '../ledger/allocation';
import { getUnitsHeldOnDay } from '../ledger/ledger';
import type { Day, LedgerEntry, Operation, Stake } from '../types';

/** A stake counts as emptied when at most this fraction of its deposit remains, for example from rewards. */
const MAX_REMAINING_SHARE = 0.01;

function computeEmptyingOperation(computed: ComputedDiary, stake: Stake): Operation | null {
  const { asset, qty, start } = stake;
  const getUnitsHeld = (day: Day): number =>
    (getUnitsHeldOnDay(computed, day)[asset] ?? 0) * computed.index.splits.getStakeRatioSince(stake, day);
  const isChange = ({ op, moves }: LedgerEntry): boolean => !op.gen && getNetUnitChange(moves, asset) !== 0;
  const step = computed.ledger.steps.findLast(({ entries }) => entries.some(isChange));
  const last = step?.entries.findLast(isChange);
  if (
    !last ||
    last.op.d <= start ||
    getUnitsHeld(last.op.d) > qty * MAX_REMAINING_SHARE ||
    getUnitsHeld(start) < qty * (1 - MAX_REMAINING_SHARE)
  )
    return null;
  return last.op;
}

/**
 * The operation that removed a stake's units from the portfolio. Null while the portfolio still holds the units, and if
 * it didn't hold them when the stake started.
 */
export function findOperationEmptyingStake(computed: ComputedDiary, stake: Stake): Operation | null {
  // The result is cached, because this function is called at every price update, and the last operation on an asset may
  // be years old.
  return getOrCompute(computed, `what took ${stake.id} away`, () => computeEmptyingOperation(computed, stake));
}

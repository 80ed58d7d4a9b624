/**
 * What earns stays among the holdings. Once it has left them there is nothing to earn on, but only the person knows whether
 * the stake is over: it may go on outside the portfolio.
 */
import type { ComputedDiary } from '../document/computed-diary';
import { getOrCompute } from '../document/get-or-compute';
import { getUnitChange } from '../ledger/allocation';
import { qtyAt } from '../ledger/ledger';
import type { Day, LedgerEntry, Operation, Stake } from '../types';

/** So small a part of the deposit is a rest of its rewards, or was forgotten. */
const REST = 0.01;

function lastOp(book: ComputedDiary, stake: Stake): Operation | null {
  const { asset, qty, start } = stake;
  const held = (day: Day): number => (qtyAt(book, day)[asset] ?? 0) * book.index.units.getStakeRatioSince(stake, day);
  const isChange = ({ op, moves }: LedgerEntry): boolean => !op.gen && getUnitChange(moves, asset) !== 0;
  const step = book.walk.steps.findLast(({ entries }) => entries.some(isChange));
  const last = step?.entries.findLast(isChange);
  if (!last || last.op.d <= start || held(last.op.d) > qty * REST || held(start) < qty * (1 - REST)) return null;
  return last.op;
}

/** The operation that left nothing of a stake in the portfolio; null while it is there, and when it never was. */
export function findEmptyingOperation(book: ComputedDiary, stake: Stake): Operation | null {
  // Asked with every tick, and the last operation on a coin may be years ago.
  return getOrCompute(book, `what took ${stake.id} away`, () => lastOp(book, stake));
}

import { isAccountCorrection } from '../../diary/ledger/convert-account-corrections';
import type { Operation } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { WEEK } from '../../foundation/time/durations';
import { calculateUnitChangesOfCorrections } from './discrepancies';
import { type LinkedAccount, createOperationId } from './linked-account';

/** The most that the correction of a stake may differ from the staked coins, for example by interest, as a fraction. */
const TOLERANCE = 0.01;
/**
 * More recent corrections have other causes, because the exchange lists the stakes that began within the last month.
 * The limit is shorter than a month, because a correction is made some days after its cause if the app is rarely open.
 */
const MIN_CORRECTION_AGE = 3 * WEEK;

/**
 * Makes old corrections count as withdrawals if stakes have caused them. An earlier version of the app, or of the
 * native host, couldn't read when a stake began, so the coins were recorded as a loss. Their return is a deposit, so
 * without this change the loss would stay forever.
 */
export function markStakeCorrectionsAsFlows(
  { doc, connection, snapshot }: LinkedAccount,
  ops: Operation[],
  newOps: readonly Operation[],
): Operation[] {
  const returned = new Set(
    snapshot.moves.flatMap(({ id, isReturnedStake }) =>
      isReturnedStake ? createOperationId(connection, 'dep', id) : [],
    ),
  );
  const deposits = newOps.filter(({ id }) => returned.has(id));
  if (deposits.length === 0) return ops;
  const { found } = calculateUnitChangesOfCorrections(doc, ops);
  const getUnits = ({ id }: Operation): number => found.get(id) ?? 0;
  const starts = new Set<Operation>();
  for (const { asset, qty = 0, t } of deposits) {
    // If enough stakes of this amount are known to have begun, no start is missing.
    const moves = ops.filter((op) => op.api === 'move' && op.asset === asset && op.qty === qty);
    const begun = moves.filter((op) => op.type === 'withdraw' && op.t < t);
    const ended = moves.filter((op) => returned.has(op.id) && op.t <= t);
    if (begun.length >= ended.length) continue;
    const corrections = ops.filter(
      (op) =>
        isAccountCorrection(op) &&
        op.asset === asset &&
        op.t <= snapshot.at - MIN_CORRECTION_AGE &&
        !op.asFlow &&
        !starts.has(op) &&
        Math.abs(Math.abs(getUnits(op)) - qty) <= TOLERANCE * qty,
    );
    // The return of an earlier stake may have been recorded as a gain, which offsets the loss.
    const start = sum(corrections, getUnits) < -qty / 2 && corrections.findLast((op) => getUnits(op) < 0);
    if (start) starts.add(start);
  }
  return ops.map((op) => (starts.has(op) ? { ...op, asFlow: true } : op));
}

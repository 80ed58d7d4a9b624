/**
 * Finds events that were missing in a linked account's balances when its whole history was last read, although they are
 * dated earlier. This happens if money was in transit, if a withdrawal was sent later than requested, or if the clock
 * of the device that read the history was ahead.
 */
import { copyLedgerState } from '../../diary/document/computed-diary';
import { DiaryIndex } from '../../diary/document/diary-index';
import { applyMoveToPortfolioHoldings } from '../../diary/ledger/allocation';
import { applyOperation } from '../../diary/ledger/apply-operation';
import type { Amounts, Operation } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { getQuantityRoundingTolerance, NEGLIGIBLE_QUANTITY } from '../connection/coins';
import { parseNonNegativeNumberOrZero } from '../connection/parse-fields';
import { isInferredOperation, MAX_TRANSIT_TIME, DEPOSIT_LOOKBACK } from '../connection/account-connection';
import type { LinkedAccount } from './linked-account';
import { createOperationsFromAccountEvents } from './event-ops';
import { calculateLedgerStateFromOperations } from './whole-history';

/**
 * The diary's holdings after some backdated events were added, and by how many dollars these holdings still differ from
 * the account's.
 */
interface Candidate {
  units: Amounts;
  difference: number;
  includedOps: readonly Operation[];
}

/** Returns the diary's holdings after one more event was added to them. */
type AddEvent = (candidate: Candidate, op: Operation) => Candidate;

const isCloser = (one: Candidate, other: Candidate): boolean => one.difference < other.difference - NEGLIGIBLE_QUANTITY;

function prepareCandidates(
  account: LinkedAccount,
  listed: readonly Operation[],
  ops: readonly Operation[],
): [Candidate, AddEvent] {
  const coins = account
    .listCoins()
    .map(([code, { id }]) => ({ id, held: account.getHeldUnits(code), price: account.getCurrentPrice(code) || 1 }));
  const getDifference = (units: Amounts): number =>
    sum(coins, ({ id, held, price }) => Math.abs((units[id] ?? 0) - held) * price);
  // Later corrections are left out, because they may already contain one of the events.
  const since = parseNonNegativeNumberOrZero(account.connection.since);
  const state = calculateLedgerStateFromOperations(
    account,
    ops.filter(({ api, t }) => api !== 'adjust' || t <= since),
  );
  const [index, walked] = [new DiaryIndex(account.doc), copyLedgerState(state)];
  const moves = new Map(listed.map((op) => [op, applyOperation(index, op, walked).moves]));
  const addEvent: AddEvent = ({ units: before, includedOps: taken }, op) => {
    const units = { ...before };
    for (const move of moves.get(op) ?? []) applyMoveToPortfolioHoldings(units, move);
    return { units, difference: getDifference(units), includedOps: [...taken, op] };
  };
  return [{ units: state.q, difference: getDifference(state.q), includedOps: [] }, addEvent];
}

/**
 * Subtracts the units of a newly found deposit, withdrawal or fee from the operation that the app had inferred in its
 * place. Removes the inferred operation if nothing is left of it. Returns false if there is no inferred operation with
 * enough units.
 */
function replaceInferredOp(keptOps: Operation[], { type, asset, qty = 0 }: Operation): boolean {
  const inferredType = type === 'deposit' ? 'deposit' : 'withdraw';
  const at = keptOps.findIndex((op) => {
    const { qty: units = 0 } = op;
    return (
      isInferredOperation(op) &&
      op.type === inferredType &&
      op.asset === asset &&
      units >= qty - getQuantityRoundingTolerance(units)
    );
  });
  const inferred = keptOps[at];
  if (!inferred?.qty) return false;
  const left = inferred.qty - qty;
  keptOps.splice(at, 1, ...(left > getQuantityRoundingTolerance(inferred.qty) ? [{ ...inferred, qty: left }] : []));
  return true;
}

/**
 * Returns the backdated events that must be added to bring the diary's holdings as close as possible to the account's.
 * Also returns deposits and withdrawals that replace an inferred operation. The inferred operation is then reduced in
 * `existingOps` or removed from it.
 */
export function reconcileBackdatedEvents(
  account: LinkedAccount,
  existingOps: Operation[],
  otherNewOps: readonly Operation[],
): Operation[] {
  const ops = [...existingOps, ...otherNewOps];
  const since = parseNonNegativeNumberOrZero(account.connection.since);
  const earlier = createOperationsFromAccountEvents(account, (ts) => since - MAX_TRANSIT_TIME < ts && ts <= since, ops);
  const listed = earlier.filter(({ api, t }) => api !== 'trade' || t > since - DEPOSIT_LOOKBACK);
  if (listed.length === 0) return [];
  const [now, addEvent] = prepareCandidates(account, listed, ops);
  const moves = listed.filter(({ api }) => api !== 'trade');
  const addMoves = (candidate: Candidate): Candidate => {
    const more = moves.filter((op) => !candidate.includedOps.includes(op)).map((op) => addEvent(candidate, op));
    const nearest = more.toSorted((a, b) => a.difference - b.difference)[0];
    return nearest && isCloser(nearest, candidate) ? addMoves(nearest) : candidate;
  };

  let best = addMoves(now);
  let latest = now;
  for (const trade of listed.filter(({ api }) => api === 'trade').toReversed()) {
    latest = addEvent(latest, trade);
    const found = addMoves(latest);
    if (isCloser(found, best)) best = found;
  }
  const taken = new Set(best.includedOps);
  return listed.filter((op) => taken.has(op) || (op.api !== 'trade' && replaceInferredOp(existingOps, op)));
}

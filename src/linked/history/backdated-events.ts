/**
 * What carries a moment from before the whole history and yet came after its balances: money on its way was credited,
 * a withdrawal was sent at last, or the device's clock was ahead when the history was read.
 */
import { copyLedgerState } from '../../diary/document/computed-diary';
import { DiaryIndex } from '../../diary/document/diary-index';
import { applyMoveToUnits } from '../../diary/ledger/allocation';
import { applyOp } from '../../diary/ledger/apply-operation';
import type { Amounts, Operation } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { getDustThreshold, EPS } from '../link/coins';
import { parseNonNegativeNumber } from '../link/parse-fields';
import { isInferred, MAX_TRANSIT_TIME, DEPOSIT_LOOKBACK } from '../link/link';
import type { Account } from './account';
import { createEventOps } from './events';
import { calculateStateAfter } from './whole-history';

/** The units that some events leave, and the dollars by which they still differ from the account. */
interface Tried {
  units: Amounts;
  off: number;
  taken: readonly Operation[];
}

/** How the diary would stand with one event more. */
type Try = (so: Tried, op: Operation) => Tried;

const isNearer = (one: Tried, other: Tried): boolean => one.off < other.off - EPS;

function trying(account: Account, listed: readonly Operation[], ops: readonly Operation[]): [Tried, Try] {
  const coins = account
    .coins()
    .map(([code, { id }]) => ({ id, held: account.held(code), price: account.pxNow(code) || 1 }));
  const offBy = (units: Amounts): number =>
    sum(coins, ({ id, held, price }) => Math.abs((units[id] ?? 0) - held) * price);
  // A later correction may have found one of them already.
  const since = parseNonNegativeNumber(account.link.since);
  const state = calculateStateAfter(
    account,
    ops.filter(({ api, t }) => api !== 'adjust' || t <= since),
  );
  const [index, walked] = [new DiaryIndex(account.doc), copyLedgerState(state)];
  const moves = new Map(listed.map((op) => [op, applyOp(index, op, walked).moves]));
  const withOne: Try = ({ units: before, taken }, op) => {
    const units = { ...before };
    for (const move of moves.get(op) ?? []) applyMoveToUnits(units, move);
    return { units, off: offBy(units), taken: [...taken, op] };
  };
  return [{ units: state.q, off: offBy(state.q), taken: [] }, withOne];
}

/** What was made up for an event until it was listed is that much less now. False when nothing was. */
function takesPlace(stay: Operation[], { type, asset, qty = 0 }: Operation): boolean {
  const way = type === 'deposit' ? 'deposit' : 'withdraw';
  const at = stay.findIndex((op) => {
    const { qty: units = 0 } = op;
    return isInferred(op) && op.type === way && op.asset === asset && units >= qty - getDustThreshold(units);
  });
  const madeUp = stay[at];
  if (!madeUp?.qty) return false;
  const left = madeUp.qty - qty;
  stay.splice(at, 1, ...(left > getDustThreshold(madeUp.qty) ? [{ ...madeUp, qty: left }] : []));
  return true;
}

/**
 * Those that bring the diary nearer to the account: any deposit or withdrawal can have been late, but of the trades only
 * the latest. The others were in the balances before they were listed; in `stay` their deposits and withdrawals take
 * the place of what was made up, as on a device that reads the whole history only now.
 */
export function findBackdatedEvents(account: Account, stay: Operation[], come: readonly Operation[]): Operation[] {
  const ops = [...stay, ...come];
  const since = parseNonNegativeNumber(account.link.since);
  const earlier = createEventOps(account, (ts) => since - MAX_TRANSIT_TIME < ts && ts <= since, ops);
  const listed = earlier.filter(({ api, t }) => api !== 'trade' || t > since - DEPOSIT_LOOKBACK);
  if (listed.length === 0) return [];
  const [now, withOne] = trying(account, listed, ops);
  const moves = listed.filter(({ api }) => api !== 'trade');
  const withMoves = (so: Tried): Tried => {
    const more = moves.filter((op) => !so.taken.includes(op)).map((op) => withOne(so, op));
    const nearest = more.toSorted((a, b) => a.off - b.off)[0];
    return nearest && isNearer(nearest, so) ? withMoves(nearest) : so;
  };

  let best = withMoves(now);
  let latest = now;
  for (const trade of listed.filter(({ api }) => api === 'trade').toReversed()) {
    latest = withOne(latest, trade);
    const found = withMoves(latest);
    if (isNearer(found, best)) best = found;
  }
  const taken = new Set(best.taken);
  return listed.filter((op) => taken.has(op) || (op.api !== 'trade' && takesPlace(stay, op)));
}

/**
 * What carries a moment from before the whole history and yet came after its balances: money on its way was credited,
 * a withdrawal was sent at last, or the device's clock was ahead when the history was read.
 */
import { copyState } from '../../diary/document/book';
import { DocIndex } from '../../diary/document/doc-index';
import { moveInUnits } from '../../diary/ledger/allocation';
import { applyOp } from '../../diary/ledger/apply';
import type { Amounts, Op } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { dustOf, EPS } from '../link/coins';
import { positive } from '../link/fields';
import { isInferred, LONGEST_TRANSIT, LOOK_BACK } from '../link/link';
import type { Account } from './account';
import { eventOps } from './events';
import { stateAfter } from './whole-history';

/** The units that some events leave, and the dollars by which they still differ from the account. */
interface Tried {
  units: Amounts;
  off: number;
  taken: readonly Op[];
}

/** How the diary would stand with one event more. */
type Try = (so: Tried, op: Op) => Tried;

const isNearer = (one: Tried, other: Tried): boolean => one.off < other.off - EPS;

function trying(account: Account, listed: readonly Op[], ops: readonly Op[]): [Tried, Try] {
  const coins = account
    .coins()
    .map(([code, { id }]) => ({ id, held: account.held(code), price: account.pxNow(code) || 1 }));
  const offBy = (units: Amounts): number =>
    sum(coins, ({ id, held, price }) => Math.abs((units[id] ?? 0) - held) * price);
  // A later correction may have found one of them already.
  const since = positive(account.link.since);
  const state = stateAfter(
    account,
    ops.filter(({ api, t }) => api !== 'adjust' || t <= since),
  );
  const [index, walked] = [new DocIndex(account.doc), copyState(state)];
  const moves = new Map(listed.map((op) => [op, applyOp(index, op, walked).moves]));
  const withOne: Try = ({ units: before, taken }, op) => {
    const units = { ...before };
    for (const move of moves.get(op) ?? []) moveInUnits(units, move);
    return { units, off: offBy(units), taken: [...taken, op] };
  };
  return [{ units: state.q, off: offBy(state.q), taken: [] }, withOne];
}

/** What was made up for an event until it was listed is that much less now. False when nothing was. */
function takesPlace(stay: Op[], { type, asset, qty = 0 }: Op): boolean {
  const way = type === 'deposit' ? 'deposit' : 'withdraw';
  const at = stay.findIndex((op) => {
    const { qty: units = 0 } = op;
    return isInferred(op) && op.type === way && op.asset === asset && units >= qty - dustOf(units);
  });
  const madeUp = stay[at];
  if (!madeUp?.qty) return false;
  const left = madeUp.qty - qty;
  stay.splice(at, 1, ...(left > dustOf(madeUp.qty) ? [{ ...madeUp, qty: left }] : []));
  return true;
}

/**
 * Those that bring the diary nearer to the account: any deposit or withdrawal can have been late, but of the trades only
 * the latest. The others were in the balances before they were listed; in `stay` their deposits and withdrawals take
 * the place of what was made up, as on a device that reads the whole history only now.
 */
export function findBackdatedEvents(account: Account, stay: Op[], come: readonly Op[]): Op[] {
  const ops = [...stay, ...come];
  const since = positive(account.link.since);
  const earlier = eventOps(account, (ts) => since - LONGEST_TRANSIT < ts && ts <= since, ops);
  const listed = earlier.filter(({ api, t }) => api !== 'trade' || t > since - LOOK_BACK);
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

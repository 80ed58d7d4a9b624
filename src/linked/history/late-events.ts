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
import { EPS } from '../link/coins';
import { positive } from '../link/fields';
import { LOOK_BACK } from '../link/link';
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
  const state = stateAfter(
    account,
    ops.filter(({ api }) => api !== 'adjust'),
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

/**
 * Only events that bring the diary nearer to the account: its balances may have held one before it was listed. Any
 * deposit or withdrawal can have been late, but of the trades only the latest.
 */
export function lateEvents(account: Account, ops: readonly Op[]): Op[] {
  const since = positive(account.link.since);
  const listed = eventOps(account, (ts) => since - LOOK_BACK < ts && ts <= since, ops);
  if (listed.length === 0) return [];
  const [now, withOne] = trying(account, listed, ops);
  const moves = listed.filter(({ api }) => api !== 'trade');
  const withMoves = (start: Tried): Tried =>
    moves.reduce((so, op) => {
      const more = withOne(so, op);
      return isNearer(more, so) ? more : so;
    }, start);

  let best = withMoves(now);
  let latest = now;
  for (const trade of listed.filter(({ api }) => api === 'trade').toReversed()) {
    latest = withOne(latest, trade);
    const found = withMoves(latest);
    if (isNearer(found, best)) best = found;
  }
  const taken = new Set(best.taken);
  return listed.filter((op) => taken.has(op));
}

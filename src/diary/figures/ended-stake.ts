/**
 * What a stake earns on may be written off, and the stake ends with it. Its end bears the moment of that operation: whoever takes the
 * operation back has the stake back, too.
 */
import type { Book } from '../document/book';
import { DocIndex } from '../document/doc-index';
import { unitChange } from '../ledger/allocation';
import { walkLedger } from '../ledger/ledger';
import type { Day, Op, Stake } from '../types';

/** Sums of fractions differ by less. */
const ALL = 1 - 1e-9;

/** What took a stake's coins away as it ended: units by operation, of which there are several when they lay in several categories. */
function takenFrom({ asset, ended, endedAt }: Stake, { walk }: Book): Map<string, number> {
  const entries = ended && endedAt ? walk.steps.flatMap((step) => step.entries) : [];
  const taken = entries
    .filter(({ op }) => op.t === endedAt)
    .map(({ op, moves }) => [op.id, -unitChange(moves, asset)] as const);
  return new Map(taken.filter(([, units]) => units > 0));
}

export function isEndedWith(book: Book, stake: Stake, op: Op): boolean {
  return takenFrom(stake, book).has(op.id);
}

/**
 * The stakes once an operation has become another one, or is gone (null). One that had ended with it goes on when all that was taken is
 * there again; else its end stays with the operation, wherever that was moved.
 */
export function stakesAfter(book: Book, id: string, now: Op | null, today: Day): Stake[] {
  const { doc, index, walk } = book;
  const taken = doc.stakes.map((stake) => takenFrom(stake, book));
  if (!taken.some((units) => units.has(id))) return doc.stakes;
  const ops = doc.ops.flatMap((op) => (op.id === id ? (now ?? []) : op));
  const after = walkLedger(new DocIndex({ ...doc, ops }, index), today, walk).final.q;
  return doc.stakes.map((stake, place) => {
    const units = taken[place]?.size === 1 && taken[place].get(id);
    if (!units) return stake;
    const { ended, endedAt, ...running } = stake;
    const back = (after[stake.asset] ?? 0) - (walk.final.q[stake.asset] ?? 0);
    return back < units * ALL ? { ...running, ended, endedAt: now?.t ?? endedAt } : running;
  });
}

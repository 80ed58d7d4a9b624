/**
 * Calculates the holdings and average prices that would result from other operations. The changed history is replayed
 * for this.
 */
import type { ComputedDiary } from '../document/computed-diary';
import { avgPrice } from './cost-basis';
import { DiaryIndex } from '../document/diary-index';
import { opEffects, replayLedger } from '../ledger/ledger';
import { EMPTY_MARKET_SNAPSHOT } from '../rates/market-snapshot';
import { recomputeChangedDays } from '../days/compute-diary';
import type { Allocation, Amounts, Day, Diary, LedgerReplay, Operation } from '../types';
import { isStakeEndedBy, getStakesAfterEdit } from './ended-stake';
import { findNewShortfalls, UNIT_TOLERANCE, type Shortfall } from './shortfalls';
import { sum } from '../../foundation/lists';

interface Place {
  cat: string | null;
  id: string;
}

interface Held extends Place {
  units: number;
}

function placesOf(alloc: Allocation): Held[] {
  return Object.entries(alloc).flatMap(([cat, { a }]) => unitsOf(a, cat));
}

function unitsOf(amounts: Amounts, cat: string | null): Held[] {
  return Object.entries(amounts).map(([id, units]) => ({ cat, id, units }));
}

const keyOf = ({ cat, id }: Place): string => JSON.stringify([cat, id]);

/** The units that differ between two allocations, by category and asset. */
function changed(from: Allocation, to: Allocation): RemovalPreview['units'] {
  const places = new Map([...placesOf(from), ...placesOf(to)].map((held) => [keyOf(held), held]));
  return [...places.values()]
    .map(({ cat, id }) => ({
      cat: cat ?? '',
      id,
      now: from[cat ?? '']?.a[id] ?? 0,
      after: to[cat ?? '']?.a[id] ?? 0,
    }))
    .filter(({ now, after }) => Math.abs(now - after) > UNIT_TOLERANCE);
}

/** The figures that result from changed parts of the document. Those from before the first difference are reused. */
function bookWith(book: ComputedDiary, entries: Partial<Diary>, today: Day): ComputedDiary {
  return recomputeChangedDays({ ...book, doc: { ...book.doc, ...entries } }, EMPTY_MARKET_SNAPSHOT, today);
}

/** What later operations would lack after an operation was added or edited. */
export function findShortfallsAfterEdit(
  book: ComputedDiary,
  op: Operation,
  byCategory: boolean,
  today: Day,
): Shortfall[] {
  const { doc, walk } = book;
  const isStored = doc.ops.some(({ id }) => id === op.id);
  const ops = isStored ? doc.ops.map((one) => (one.id === op.id ? op : one)) : [...doc.ops, op];
  return findNewShortfalls(walk, replayLedger(new DiaryIndex({ ...doc, ops }, book.index), today, walk), byCategory);
}

/** What would change if an operation were deleted. */
export interface RemovalPreview {
  /** The current holdings that would change. */
  units: { cat: string; id: string; now: number; after: number }[];
  /** The average prices that would change, in dollars. */
  averages: { id: string; now: number; after: number }[];
  /**
   * By how many dollars the money brought in would decrease. This may differ from the operation's own flow, because a
   * later correction may compensate for it.
   */
  flow: number;
  /** Whether everything would be as before the operation, because no later operation depended on it. */
  undone: boolean;
  short: Shortfall[];
}

const inflow = ({ steps }: LedgerReplay): number => sum(steps, ({ flow }) => flow);

/** Whether no later operation depended on this one. `computed` must include the stakes that resume without it. */
function isUndone(book: ComputedDiary, op: Operation, after: Allocation): boolean {
  const effects = opEffects(book, op).list.filter(({ dq }) => Math.abs(dq) > UNIT_TOLERANCE);
  const units = changed(book.walk.final.alloc, after);
  return (
    !book.doc.stakes.some((stake) => isStakeEndedBy(book, stake, op)) &&
    effects.length === units.length &&
    effects.every(({ cat, id, dq }) =>
      units.some((row) => row.cat === cat && row.id === id && Math.abs(row.now - row.after - dq) <= UNIT_TOLERANCE),
    )
  );
}

export function previewRemoval(book: ComputedDiary, op: Operation, byCategory: boolean, today: Day): RemovalPreview {
  const { doc, walk, index } = book;
  const stakes = getStakesAfterEdit(book, op.id, null, today);
  const without = bookWith(book, { ops: doc.ops.filter(({ id }) => id !== op.id), stakes }, today);
  const later = without.walk.final.alloc;
  const averages = doc.assets.flatMap(({ id }) => {
    const [now, after] = [avgPrice(book, id), avgPrice(without, id)];
    const differs = now && after && !index.isStable(id) && Math.abs(after / now - 1) > 1e-6;
    return differs ? [{ id, now, after }] : [];
  });
  return {
    units: changed(walk.final.alloc, later),
    averages,
    flow: inflow(walk) - inflow(without.walk),
    undone: isUndone(stakes === doc.stakes ? book : bookWith(book, { stakes }, today), op, later),
    short: findNewShortfalls(walk, without.walk, byCategory),
  };
}

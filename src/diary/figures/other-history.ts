/** What holdings and average prices would be, had the journal other operations. Nothing is undone: all is replayed. */
import { moveUnits } from '../ledger/allocation';
import { copyState, type Book } from '../document/book';
import { avgPrice } from './costs';
import { DocIndex } from '../document/doc-index';
import { opEffects, walkLedger } from '../ledger/ledger';
import { NO_MARKET } from '../rates/market-now';
import { rebuildBook } from '../days/rebuild';
import type { Allocation, Amounts, Day, LedgerWalk, Op } from '../types';
import { sum } from '../../foundation/lists';
import { addDays } from '../../foundation/time/days';

/** Smaller differences of units come from their fractions. */
const SAME = 1e-8;

/** Days on which something is owed that was there before. */
export interface Shortfall {
  /** Null: in the whole portfolio. */
  cat: string | null;
  id: string;
  from: Day;
  /** Null: till now. */
  to: Day | null;
  /** The most that is missing. */
  units: number;
}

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

/** Goes through the days of a walk with what every place holds at their end. */
function follow(walk: LedgerWalk, byCategory: boolean): (day: Day) => Held[] {
  const state = copyState(walk.base);
  let next = 0;
  return (day) => {
    for (let step = walk.steps[next]; step && step.d <= day; step = walk.steps[++next]) {
      for (const { moves } of step.entries) for (const move of moves) moveUnits(state, move);
    }
    return byCategory ? placesOf(state.alloc) : unitsOf(state.q, null);
  };
}

function newShortfalls(before: LedgerWalk, after: LedgerWalk, byCategory: boolean): Shortfall[] {
  const days = [...new Set([...before.steps, ...after.steps].map(({ d }) => d))].toSorted();
  const [was, is] = [follow(before, byCategory), follow(after, byCategory)];
  const found = new Map<string, Shortfall>();
  for (const day of days) {
    const had = new Map(was(day).map((held) => [keyOf(held), held.units]));
    const short = new Map(
      is(day)
        .filter((held) => held.units < Math.min(0, had.get(keyOf(held)) ?? 0) - SAME)
        .map((held) => [keyOf(held), held]),
    );
    for (const [key, known] of found) if (!short.has(key)) known.to ??= addDays(day, -1);
    for (const [key, { cat, id, units }] of short) {
      const known = found.get(key) ?? { cat, id, from: day, to: null, units: 0 };
      found.set(key, Object.assign(known, { to: null, units: Math.max(known.units, -units) }));
    }
  }
  return [...found.values()];
}

/** What later operations would lack after an operation was added or changed. */
export function shortfallsWith(book: Book, op: Op, byCategory: boolean, today: Day): Shortfall[] {
  const { doc, walk } = book;
  const isStored = doc.ops.some(({ id }) => id === op.id);
  const ops = isStored ? doc.ops.map((one) => (one.id === op.id ? op : one)) : [...doc.ops, op];
  return newShortfalls(walk, walkLedger(new DocIndex({ ...doc, ops }), today), byCategory);
}

export interface Removal {
  /** Where the holdings of today change. */
  units: { cat: string; id: string; now: number; after: number }[];
  /** Dollars. */
  averages: { id: string; now: number; after: number }[];
  /** Dollars: so much less came into the portfolio, or went out of it. A later correction may make up for the operation's own. */
  flow: number;
  /** All is as before the operation: nothing that came later depended on it. */
  undone: boolean;
  short: Shortfall[];
}

const inflow = ({ steps }: LedgerWalk): number => sum(steps, ({ flow }) => flow);

export function removal(book: Book, op: Op, byCategory: boolean, today: Day): Removal {
  const { doc, walk, index } = book;
  const without = rebuildBook({ ...doc, ops: doc.ops.filter(({ id }) => id !== op.id) }, NO_MARKET, today);
  const later = without.walk.final.alloc;
  const places = new Map([...placesOf(walk.final.alloc), ...placesOf(later)].map((held) => [keyOf(held), held]));
  const units = [...places.values()]
    .map(({ cat, id }) => ({
      cat: cat ?? '',
      id,
      now: walk.final.alloc[cat ?? '']?.a[id] ?? 0,
      after: later[cat ?? '']?.a[id] ?? 0,
    }))
    .filter(({ now, after }) => Math.abs(now - after) > SAME);
  const effects = opEffects(book, op).list.filter(({ dq }) => Math.abs(dq) > SAME);
  const averages = doc.assets.flatMap(({ id }) => {
    const [now, after] = [avgPrice(book, id), avgPrice(without, id)];
    const changed = now && after && !index.isStable(id) && Math.abs(after / now - 1) > 1e-6;
    return changed ? [{ id, now, after }] : [];
  });
  return {
    units,
    averages,
    flow: inflow(walk) - inflow(without.walk),
    undone:
      effects.length === units.length &&
      effects.every(({ cat, id, dq }) =>
        units.some((row) => row.cat === cat && row.id === id && Math.abs(row.now - row.after - dq) <= SAME),
      ),
    short: newShortfalls(walk, without.walk, byCategory),
  };
}

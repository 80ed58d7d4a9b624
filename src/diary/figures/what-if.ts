/** What holdings and average prices would be, had the journal other operations. Nothing is undone: all is replayed. */
import type { Book } from '../document/book';
import { avgPrice } from './costs';
import { DocIndex } from '../document/doc-index';
import { opEffects, walkLedger } from '../ledger/ledger';
import { NO_MARKET } from '../rates/market-now';
import { rebuildChangedDays } from '../days/rebuild';
import type { Allocation, Amounts, Day, Diary, LedgerWalk, Op } from '../types';
import { isEndedWith, stakesAfter } from './ended-stake';
import { newShortfalls, SAME, type Shortfall } from './shortfalls';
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

/** Where the holdings differ. */
function changed(from: Allocation, to: Allocation): Removal['units'] {
  const places = new Map([...placesOf(from), ...placesOf(to)].map((held) => [keyOf(held), held]));
  return [...places.values()]
    .map(({ cat, id }) => ({
      cat: cat ?? '',
      id,
      now: from[cat ?? '']?.a[id] ?? 0,
      after: to[cat ?? '']?.a[id] ?? 0,
    }))
    .filter(({ now, after }) => Math.abs(now - after) > SAME);
}

/** The book as it would be. What was derived before the difference is taken over. */
function bookWith(book: Book, entries: Partial<Diary>, today: Day): Book {
  return rebuildChangedDays({ ...book, doc: { ...book.doc, ...entries } }, NO_MARKET, today);
}

/** What later operations would lack after an operation was added or changed. */
export function shortfallsWith(book: Book, op: Op, byCategory: boolean, today: Day): Shortfall[] {
  const { doc, walk } = book;
  const isStored = doc.ops.some(({ id }) => id === op.id);
  const ops = isStored ? doc.ops.map((one) => (one.id === op.id ? op : one)) : [...doc.ops, op];
  return newShortfalls(walk, walkLedger(new DocIndex({ ...doc, ops }, book.index), today, walk), byCategory);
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

/** Whether nothing that came later depended on the operation. `book`: with the stakes that go on without it. */
function isUndone(book: Book, op: Op, after: Allocation): boolean {
  const effects = opEffects(book, op).list.filter(({ dq }) => Math.abs(dq) > SAME);
  const units = changed(book.walk.final.alloc, after);
  return (
    !book.doc.stakes.some((stake) => isEndedWith(book, stake, op)) &&
    effects.length === units.length &&
    effects.every(({ cat, id, dq }) =>
      units.some((row) => row.cat === cat && row.id === id && Math.abs(row.now - row.after - dq) <= SAME),
    )
  );
}

export function removal(book: Book, op: Op, byCategory: boolean, today: Day): Removal {
  const { doc, walk, index } = book;
  const stakes = stakesAfter(book, op.id, null, today);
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
    short: newShortfalls(walk, without.walk, byCategory),
  };
}

/** What later operations would lack, had the journal other operations before them. */
import { applyMove, getUnitsInCategory } from '../ledger/allocation';
import { copyLedgerState } from '../document/computed-diary';
import { stateAt } from '../ledger/ledger';
import { countEntriesBefore } from '../document/search-by-day';
import type { Day, LedgerState, LedgerDay, LedgerReplay, HoldingMove } from '../types';
import { addDays } from '../../foundation/time/days';

/** Smaller differences of units come from their fractions. */
export const UNIT_TOLERANCE = 1e-8;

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

/** Goes through the days of one walk. */
class Course {
  readonly state: LedgerState;
  private readonly steps: readonly LedgerDay[];
  private next = 0;

  constructor(walk: LedgerReplay, since: Day) {
    const done = countEntriesBefore(walk.steps, since);
    this.state = copyLedgerState(done > 0 ? stateAt(walk, walk.steps[done - 1]?.d ?? '') : walk.base);
    this.steps = walk.steps.slice(done);
  }

  get day(): Day | null {
    return this.steps[this.next]?.d ?? null;
  }

  /** What moved on the day; nothing when that is another day. */
  goTo(day: Day): HoldingMove[] {
    if (this.day !== day) return [];
    const moves = this.steps[this.next++]?.entries.flatMap((entry) => entry.moves) ?? [];
    for (const move of moves) applyMove(this.state, move);
    return moves;
  }
}

const unitsAt = ({ q, alloc }: LedgerState, cat: string | null, id: string): number =>
  cat === null ? (q[id] ?? 0) : getUnitsInCategory(alloc, cat, id);

const earlier = (a: Day | null, b: Day | null): Day | null => (a !== null && (b === null || a < b) ? a : b);

/** `after` went on from `before`: what that left as it was lacks nothing. */
export function findNewShortfalls(before: LedgerReplay, after: LedgerReplay, byCategory: boolean): Shortfall[] {
  const [was, is] = [new Course(before, after.since), new Course(after, after.since)];
  const found = new Map<string, Shortfall>();
  for (let day = earlier(was.day, is.day); day !== null; day = earlier(was.day, is.day)) {
    // What stands still on a day is short or not, as it was on the day before.
    for (const { id, from, to } of [...was.goTo(day), ...is.goTo(day)]) {
      for (const cat of byCategory ? [from, to] : [null]) {
        if (byCategory && cat === null) continue;
        const units = unitsAt(is.state, cat, id);
        const isShort = units < Math.min(0, unitsAt(was.state, cat, id)) - UNIT_TOLERANCE;
        if (!isShort && found.size === 0) continue;
        const key = JSON.stringify([cat, id]);
        const known = found.get(key);
        if (!isShort) {
          if (known) known.to ??= addDays(day, -1);
        } else if (!known) found.set(key, { cat, id, from: day, to: null, units: -units });
        else Object.assign(known, { to: null, units: Math.max(known.units, -units) });
      }
    }
  }
  return [...found.values()];
}

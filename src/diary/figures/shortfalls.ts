/** Finds units that would be missing for later operations after an earlier operation was added, edited or deleted. */
import { applyMoveToLedgerState, getUnitsInCategory } from '../ledger/allocation';
import { copyLedgerState } from '../document/computed-diary';
import { getHoldingsAtEndOfDay } from '../ledger/ledger';
import { countEntriesBefore } from '../document/search-by-day';
import type { Day, LedgerState, LedgerDay, LedgerReplay, HoldingMove } from '../types';
import { addDays } from '../../foundation/time/days';

/** Differences of fewer units than this are ignored as rounding errors. */
export const UNIT_TOLERANCE = 1e-8;

/** A period in which units of an asset are missing because of a change of operations. */
export interface Shortfall {
  /** The category in which units are missing. Null means the whole portfolio. */
  cat: string | null;
  id: string;
  from: Day;
  /** The last day on which units are missing. Null if they are still missing now. */
  to: Day | null;
  /** The largest number of units that are missing at the end of any day in this period. */
  units: number;
}

/** Replays a ledger day by day from the day `since`. `state` contains the holdings after the last replayed day. */
class HoldingsReplay {
  readonly state: LedgerState;
  private readonly steps: readonly LedgerDay[];
  private next = 0;

  constructor(ledger: LedgerReplay, since: Day) {
    const done = countEntriesBefore(ledger.steps, since);
    this.state = copyLedgerState(
      done > 0 ? getHoldingsAtEndOfDay(ledger, ledger.steps[done - 1]?.d ?? '') : ledger.initialState,
    );
    this.steps = ledger.steps.slice(done);
  }

  get day(): Day | null {
    return this.steps[this.next]?.d ?? null;
  }

  /** Applies a day's moves and returns them. Returns an empty list if the ledger has no operations on that day. */
  advanceTo(day: Day): HoldingMove[] {
    if (this.day !== day) return [];
    const moves = this.steps[this.next++]?.entries.flatMap((entry) => entry.moves) ?? [];
    for (const move of moves) applyMoveToLedgerState(this.state, move);
    return moves;
  }
}

/** How many units of an asset a category holds, or the whole portfolio if the category is null. */
export const getUnits = ({ q, alloc }: LedgerState, cat: string | null, id: string): number =>
  cat === null ? (q[id] ?? 0) : getUnitsInCategory(alloc, cat, id);

const getEarlierDay = (a: Day | null, b: Day | null): Day | null => (a !== null && (b === null || a < b) ? a : b);

/**
 * Finds assets whose holdings fall below zero, or further below zero than before, because operations were changed.
 * Returns one period for each of these assets, from the first to the last day with missing units. If `isByCategory` is
 * true, the holdings in each category are checked separately. `ledgerAfter` must have been replayed from
 * `ledgerBefore`, so that the unchanged days before the change can be skipped.
 */
export function findNewNegativeHoldings(
  ledgerBefore: LedgerReplay,
  ledgerAfter: LedgerReplay,
  isByCategory: boolean,
): Shortfall[] {
  const [replayBefore, replayAfter] = [
    new HoldingsReplay(ledgerBefore, ledgerAfter.firstChangedDay),
    new HoldingsReplay(ledgerAfter, ledgerAfter.firstChangedDay),
  ];
  const found = new Map<string, Shortfall>();
  for (
    let day = getEarlierDay(replayBefore.day, replayAfter.day);
    day !== null;
    day = getEarlierDay(replayBefore.day, replayAfter.day)
  ) {
    // Only assets that move on this day are checked, because all others have the same shortfall as on the day before.
    for (const { id, from, to } of [...replayBefore.advanceTo(day), ...replayAfter.advanceTo(day)]) {
      for (const cat of isByCategory ? [from, to] : [null]) {
        if (isByCategory && cat === null) continue;
        const units = getUnits(replayAfter.state, cat, id);
        const isShort = units < Math.min(0, getUnits(replayBefore.state, cat, id)) - UNIT_TOLERANCE;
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

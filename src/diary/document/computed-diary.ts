import type { DiaryIndex } from './diary-index';
import type { Allocation, Amounts, Day, DayView, Diary, LedgerState, LedgerReplay } from '../types';

/**
 * A diary with everything derived from it. Calculations take a book and return a result,
 * so any document can be looked into; the engine keeps the one that is open.
 */
export interface ComputedDiary {
  doc: Diary;
  /** Its assets and day prices, found by id. */
  index: DiaryIndex;
  walk: LedgerReplay;
  /** One per closed or imported day, in day order. */
  views: DayView[];
  viewByDate: Map<Day, DayView>;
  /** What was held on closed days that have no price of it. */
  unpricedHoldings: { d: Day; id: string }[];
  /** The currencies whose days are counted on their own. */
  currencyCodes: string[];
  /** The calendar day of the last rebuild: a new one may bring staking rewards. */
  stakeDay: Day;
  /** Figures made on first use and dropped with the book's next rebuild, by the module that keeps them. */
  memo: Map<string, unknown>;
  /** The same before the journal's last change, and the first day that it touched: earlier ones are as they were. */
  previousFigures: { memo: ReadonlyMap<string, unknown>; since: Day } | null;
}

/** A record for names that people type: "constructor" is a name like any other. */
export function createAmounts(from?: Readonly<Amounts> | null): Amounts {
  const copy = Object.create(null) as Amounts;
  // `Object.assign` takes three times as long, and a rebuild copies hundreds of them.
  for (const name in from) copy[name] = from[name] as number;
  return copy;
}

export function copyAllocation(alloc: Allocation): Allocation {
  const copy = Object.create(null) as Allocation;
  for (const [cat, entry] of Object.entries(alloc)) copy[cat] = { a: createAmounts(entry.a) };
  return copy;
}

export function copyLedgerState(state: LedgerState): LedgerState {
  return { q: createAmounts(state.q), alloc: copyAllocation(state.alloc) };
}

import type { DiaryIndex } from './diary-index';
import type { Allocation, Amounts, Day, DayView, Diary, LedgerState, LedgerReplay } from '../types';

/**
 * A diary with everything that is computed from it. Calculations take this record as an argument, so they work for any
 * document. `requireComputedDiary` returns the record of the open diary.
 */
export interface ComputedDiary {
  doc: Diary;
  /** Finds the diary's assets and day prices by id. */
  index: DiaryIndex;
  /** The result of replaying all operations. */
  ledger: LedgerReplay;
  /**
   * The computed figures of the days that have stored closing prices or come from an imported report, in day order.
   * Days whose closing prices were stored before the day was over are left out. Without imported reports, days before
   * the first operation are left out too.
   */
  views: DayView[];
  viewByDate: Map<Day, DayView>;
  /** The assets that were held on a closed day although the day has no stored price for them. */
  unpricedHoldings: { d: Day; id: string }[];
  /** The currencies in which daily results are computed separately. */
  currencyCodes: string[];
  /**
   * The calendar day of the last full rebuild. When a new day has begun, a diary with stakes must be rebuilt, because
   * new staking rewards may be due.
   */
  rebuildDay: Day;
  /** Cached results of calculations by name, see `getOrCompute`. A rebuild deletes them. */
  memo: Map<string, unknown>;
  /**
   * The cached results from before the last change of the operations, and the first day that the change affected.
   * Results for earlier days are still valid.
   */
  previousFigures: { memo: ReadonlyMap<string, unknown>; since: Day } | null;
}

/**
 * Copies amounts into a new record without a prototype, because users may choose names such as "constructor". Without
 * `initialAmounts`, the record is empty.
 */
export function createAmounts(initialAmounts?: Readonly<Amounts> | null): Amounts {
  const copy = Object.create(null) as Amounts;
  // `Object.assign` takes three times as long, and a rebuild copies hundreds of records.
  for (const name in initialAmounts) copy[name] = initialAmounts[name] as number;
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

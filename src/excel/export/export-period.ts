/** The data of a workbook: the diary's figures for one period, which don't change while the workbook is written. */
import { getTotalInRublesAndBitcoin } from '../../diary/rates/day-in-currency';
import { listDayViewsWithToday, listDayViewsInRange } from '../../diary/days/find-views';
import type { ComputedDiary } from '../../diary/document/computed-diary';
import { getCategoryColor } from '../../diary/document/categories';
import { calculateMoneyWeightedReturn } from '../../diary/figures/returns';
import { compareAllocationWithPlan, type AllocationRow } from '../../diary/figures/structure';
import {
  getCategoryHoldingsOnDay,
  getUnitChangeByOperation,
  getQuantitySetByCorrection,
} from '../../diary/ledger/ledger';
import type { Allocation, Asset, Day, DayView, LiveView, Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';

/** The operations that are stored in the diary. Rewards of stakes aren't among them, because they are computed. */
export interface ExportedOperations {
  /** The period's operations. They may begin earlier than the days that have a value. */
  ops: readonly Operation[];
  getAsset(id: string): Asset | null;
  /** The units that a correction has added or removed; null for other operations. */
  getCorrectionUnits(op: Operation): number | null;
}

export interface ExportPeriod extends ExportedOperations {
  /**
   * The period's days. The last day before the period comes first, if there is one, because the change of the period's
   * first day is calculated from it.
   */
  rows: readonly DayView[];
  first: DayView;
  last: DayView;
  /**
   * The categories with a value above zero on any of the rows: first those of the diary, in their order, then deleted
   * ones.
   */
  categories: readonly string[];
  /** The planned and the actual share of each category on the last day. */
  plan: readonly AllocationRow[];
  getCategoryColor(category: string): string;
  /** The return on invested money, as the app shows it for a period, with the sign of the income. */
  getReturn(days: readonly DayView[]): number;
  /** What each category held at the end of the day. */
  getAllocationAt(day: Day): Allocation;
  /**
   * Returns how many units one unit of the earlier day has become by the later day. This is 1 unless a share was split
   * in between.
   */
  unitsBetween(id: string, from: Day, to: Day): number;
}

function listCategoriesWithValue({ doc }: ComputedDiary, rows: readonly DayView[]): string[] {
  const names = new Set<string>();
  for (const { cats } of rows) for (const [name, value] of Object.entries(cats ?? {})) if (value > 0) names.add(name);
  return [...new Set([...doc.categories.map(({ name }) => name).filter((name) => names.has(name)), ...names])];
}

/** Returns the operations of a period, sorted by time. If `from` or `to` is missing, the period is open at that end. */
export function collectOperations(computed: ComputedDiary, from?: Day | null, to?: Day | null): ExportedOperations {
  const { doc, index } = computed;
  return {
    ops: doc.ops
      .filter(({ d }) => d >= (from || '') && d <= (to || '~'))
      .map((op) => (op.times ? { ...op, value: getQuantitySetByCorrection(computed, op) } : op))
      .toSorted((a, b) => (a.d === b.d ? (a.t || 0) - (b.t || 0) : a.d < b.d ? -1 : 1)),
    getAsset: (id) => index.findAsset(id) ?? null,
    getCorrectionUnits: (op) => (op.type === 'adjust' ? getUnitChangeByOperation(computed, op) : null),
  };
}

/**
 * Throws when the portfolio's value isn't known for any day of the period. If `from` or `to` is missing, the period is
 * open at that end.
 */
export function createExportPeriod(
  computed: ComputedDiary,
  from?: Day | null,
  to?: Day | null,
  live?: LiveView | null,
): ExportPeriod {
  const views = listDayViewsInRange(computed, from, to, live);
  const [first, last] = [views[0], views.at(-1)];
  if (!first || !last) throw new Error(T('Нет данных за выбранный период'));
  const opening = listDayViewsWithToday(computed).findLast(({ d }) => d < first.d);
  const rows = opening ? [opening, ...views] : views;
  return {
    rows,
    first,
    last,
    categories: listCategoriesWithValue(computed, rows),
    plan: compareAllocationWithPlan(computed, last).rows,
    // The operations include those of days that aren't closed yet.
    ...collectOperations(computed, from, to),
    getCategoryColor: (category) => getCategoryColor(computed.doc, category),
    getReturn: (days) =>
      calculateMoneyWeightedReturn(computed, days).mwr ??
      days.reduce((grown, { ret }) => grown * (1 + (ret || 0)), 1) - 1,
    getAllocationAt: (day) => getCategoryHoldingsOnDay(computed, day),
    unitsBetween: (id, from, to) => computed.index.splits.getRatioBetween(id, from, to),
  };
}

/** The day's exchange rate: rubles for a dollar, calculated from the day's own totals if possible. */
export function getDayRubleRate({ usd, rub, fx }: DayView): number | null {
  return usd && rub != null ? rub / usd : fx;
}

/** The day's price of bitcoin in dollars, calculated from the day's own totals if possible. */
export function getDayBitcoinPrice({ usd, btc, btcPx }: DayView): number | null {
  return usd && btc ? usd / btc : btcPx;
}

export function getValueInRubles(day: DayView): number | null {
  return getTotalInRublesAndBitcoin(day.usd, day).rub;
}

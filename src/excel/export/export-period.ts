/** What a workbook is written from: the diary's figures of one period, and nothing that could change meanwhile. */
import { convertToRublesAndBitcoin } from '../../diary/rates/day-in-currency';
import { allViews, rangeViews } from '../../diary/days/find-views';
import type { ComputedDiary } from '../../diary/document/computed-diary';
import { catColor } from '../../diary/document/categories';
import { allocation, type AllocationRow } from '../../diary/figures/structure';
import { allocAt, getMovedUnits, getCorrectedQuantity } from '../../diary/ledger/ledger';
import type { Allocation, Asset, Day, DayView, LiveView, Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';

/** What the person entered. */
export interface ExportedOperations {
  /** They may go further back than the days that are valued. */
  ops: readonly Operation[];
  asset(id: string): Asset | null;
  /** What a correction has found, in units; null for any other. */
  found(op: Operation): number | null;
}

export interface ExportPeriod extends ExportedOperations {
  /** Its days, after the day before them when the diary has one: the first day's change needs it. */
  rows: readonly DayView[];
  first: DayView;
  last: DayView;
  /** The categories that were worth something on one of the rows: the diary's own in their order, then the others. */
  categories: readonly string[];
  /** Plan against fact on the last day. */
  plan: readonly AllocationRow[];
  colorOf(category: string): string;
  /** Which category held what at the end of a day. */
  heldAt(day: Day): Allocation;
  /** How many units of the second day one of the first is: a share may have been split between. */
  unitsBetween(id: string, from: Day, to: Day): number;
}

function categoriesOf({ doc }: ComputedDiary, rows: readonly DayView[]): string[] {
  const met = new Set<string>();
  for (const { cats } of rows) for (const [name, value] of Object.entries(cats ?? {})) if (value > 0) met.add(name);
  return [...new Set([...doc.categories.map(({ name }) => name).filter((name) => met.has(name)), ...met])];
}

/** An empty bound is open. */
export function collectOperations(book: ComputedDiary, from?: Day | null, to?: Day | null): ExportedOperations {
  const { doc, index } = book;
  return {
    ops: doc.ops
      .filter(({ d }) => d >= (from || '') && d <= (to || '~'))
      .map((op) => (op.times ? { ...op, value: getCorrectedQuantity(book, op) } : op))
      .toSorted((a, b) => (a.d === b.d ? (a.t || 0) - (b.t || 0) : a.d < b.d ? -1 : 1)),
    asset: (id) => index.asset(id) ?? null,
    found: (op) => (op.type === 'adjust' ? getMovedUnits(book, op) : null),
  };
}

/** An empty bound is open. */
export function createExportPeriod(
  book: ComputedDiary,
  from?: Day | null,
  to?: Day | null,
  live?: LiveView | null,
): ExportPeriod {
  const views = rangeViews(book, from, to, live);
  const [first, last] = [views[0], views.at(-1)];
  if (!first || !last) throw new Error(T('Нет данных за выбранный период'));
  const opening = allViews(book).findLast(({ d }) => d < first.d);
  const rows = opening ? [opening, ...views] : views;
  return {
    rows,
    first,
    last,
    categories: categoriesOf(book, rows),
    plan: allocation(book, last).rows,
    // Days that aren't closed yet have operations, too.
    ...collectOperations(book, from, to),
    colorOf: (category) => catColor(book.doc, category),
    heldAt: (day) => allocAt(book, day),
    unitsBetween: (id, from, to) => book.index.units.getRatioBetween(id, from, to),
  };
}

/** Rubles for a dollar, as the day's own totals have it. */
export function getDayRubleRate({ usd, rub, fx }: DayView): number | null {
  return usd && rub != null ? rub / usd : fx;
}

/** Dollars for a bitcoin, likewise. */
export function getDayBitcoinPrice({ usd, btc, btcPx }: DayView): number | null {
  return usd && btc ? usd / btc : btcPx;
}

export function getValueInRubles(day: DayView): number | null {
  return convertToRublesAndBitcoin(day.usd, day).rub;
}

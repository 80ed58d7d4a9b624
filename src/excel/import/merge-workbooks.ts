/**
 * Merges several monthly reports into one history. A day that occurs in two reports is taken from the report of its own
 * month.
 */
import type { ImportResult, ReportDay } from '../../diary/opening/import';
import type { Day } from '../../diary/types';
import { KNOWN_COINS } from '../../forms/asset/known-coins';
import { getYearAndMonth } from '../../foundation/time/days';
import { OTHER_CATEGORY } from '../monthly/names';
import type { CategoryRow } from './categories';
import type { ImportedNote } from './notes';
import type { QuantityRow } from './quantities';
import type { TotalRow } from './totals';
import type { ParsedWorkbook } from './workbook';

export type ImportedFileSummary = {
  file: string;
  month: string | null;
  /**
   * How many days of the report's month the file contains. Days of other months aren't counted. 0 for the summary of a
   * year.
   */
  days: number;
  /** Whether the file contains quantities of assets. */
  assets: boolean;
  summary?: true;
};

export interface MergedImport extends Required<ImportResult> {
  notes: ImportedNote[];
  report: ImportedFileSummary[];
}

const DOLLAR = 'USDT';

/** Merges the rows of several workbooks into one row for each day. */
class RowsByDay<Row extends { d: Day }> {
  readonly #won = new Map<Day, { row: Row; book: ParsedWorkbook }>();

  /**
   * Adds the rows of a workbook. If another workbook has already provided a row for the same day, that row is only
   * replaced if the day is in the month of the added workbook.
   */
  add(workbook: ParsedWorkbook, rows: readonly Row[]): void {
    for (const row of rows) {
      const currentWorkbook = this.#won.get(row.d)?.book ?? workbook;
      if (currentWorkbook === workbook || getYearAndMonth(row.d) === workbook.month)
        this.#won.set(row.d, { row, book: workbook });
    }
  }

  get(day: Day): Row | undefined {
    return this.#won.get(day)?.row;
  }

  listInOrder(): Row[] {
    return [...this.#won.keys()].toSorted().flatMap((day) => this.get(day) ?? []);
  }
}

function selectHeldAssets({ assets }: QuantityRow): QuantityRow['assets'] {
  const heldAssets = Object.create(null) as QuantityRow['assets'];
  for (const [ticker, { q, p }] of Object.entries(assets))
    if (q > 0) heldAssets[ticker] = { q, p: ticker === DOLLAR ? 1 : p };
  return heldAssets;
}

function mergeDays(workbooks: readonly ParsedWorkbook[]): ReportDay[] {
  const totals = new RowsByDay<TotalRow>();
  const categories = new RowsByDay<CategoryRow>();
  const quantities = new RowsByDay<QuantityRow>();
  const hasTotals = ({ d }: { d: Day }): boolean => totals.get(d) !== undefined;
  for (const workbook of workbooks) {
    totals.add(workbook, workbook.totals ?? []);
    categories.add(workbook, workbook.cats?.filter(hasTotals) ?? []);
    quantities.add(workbook, workbook.assets?.rows.filter(hasTotals) ?? []);
  }
  return totals.listInOrder().map((total) => {
    const quantityRow = quantities.get(total.d);
    return { ...total, ...categories.get(total.d), ...(quantityRow && { assets: selectHeldAssets(quantityRow) }) };
  });
}

function createImportedAsset(ticker: string): MergedImport['assets'][number] {
  const unknown = { name: ticker, sym: `${ticker.toUpperCase()}${DOLLAR}`, cat: OTHER_CATEGORY, color: '#7C8DB5' };
  return { id: ticker, ticker, ...(KNOWN_COINS.get(ticker) ?? unknown), kind: ticker === DOLLAR ? 'cash' : 'market' };
}

function summarizeFile({ file, month, totals, assets, summary }: ParsedWorkbook): ImportedFileSummary {
  const hasQuantities = Boolean(assets?.rows.length);
  if (summary) return { file, month: null, days: 0, assets: hasQuantities, summary };
  const days = new Set(totals?.map(({ d }) => d).filter((d) => getYearAndMonth(d) === month));
  return { file, month, days: days.size, assets: hasQuantities };
}

export function mergeWorkbooks(workbooks: readonly ParsedWorkbook[]): MergedImport {
  const inOrder = workbooks.toSorted((a, b) => (a.month ?? '').localeCompare(b.month ?? '', 'en'));
  const monthly = inOrder.filter(({ summary }) => !summary);
  const notes = new Map(monthly.flatMap((workbook) => workbook.notes).map((note) => [note.d + note.text, note]));
  return {
    days: mergeDays(monthly),
    assets: [...new Set(monthly.flatMap(({ assets }) => assets?.tickers ?? []))].map(createImportedAsset),
    plan: monthly.findLast(({ plan }) => plan)?.plan ?? null,
    subPlans: monthly.findLast(({ subPlans }) => subPlans)?.subPlans ?? null,
    notes: [...notes.values()],
    report: inOrder.map(summarizeFile),
  };
}

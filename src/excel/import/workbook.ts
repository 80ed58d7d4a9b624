/** Reads the portfolio's totals, holdings, target shares and notes from the sheets of an imported Excel workbook. */
import type { Amounts } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { SHEET_NAMES } from '../monthly/layout';
import type { ImportedSheet } from '../read/sheet';
import type { WorkbookContent } from '../read/workbook';
import { type CategoryRow, parseCategoryValues } from './categories';
import { type ImportedNote, parseNotes } from './notes';
import { parsePlannedCategoryWeights, parsePlannedWeightsWithinCategories } from './plans';
import { parseQuantities, type QuantityTable } from './quantities';
import { hasMonthlyRows, findReportMonth, parseTotals, type TotalRow } from './totals';

/** The data of one workbook: a monthly report, or the summary of a year by months. */
export interface ParsedWorkbook {
  file: string;
  totals: TotalRow[] | null;
  cats: CategoryRow[] | null;
  assets: QuantityTable | null;
  plan: Amounts | null;
  subPlans: Record<string, Amounts> | null;
  notes: ImportedNote[];
  /** The report's month as "YYYY-MM". */
  month: string | null;
  /** Set if the rows are the months of a year, not days. */
  summary?: true;
}

function findTotals({ sheets, byName }: WorkbookContent): TotalRow[] {
  for (const sheet of [byName.get(SHEET_NAMES.totals), byName.get(SHEET_NAMES.assetValues), ...sheets]) {
    const totals = sheet && parseTotals(sheet);
    if (totals) return totals;
  }
  return [];
}

export function parseWorkbook(workbook: WorkbookContent, fileName: string): ParsedWorkbook {
  const totals = findTotals(workbook);
  if (totals.length === 0) {
    throw new Error(T('В файле «{f}» не найден лист с динамикой портфеля ($, Руб, BTC)', { f: fileName }));
  }
  /** Parses the first of the named sheets that the workbook has. Returns null if the workbook has none of them. */
  const parseFirst = <V>(parse: (sheet: ImportedSheet) => V, ...names: string[]): V | null => {
    const sheet = names.map((name) => workbook.byName.get(name)).find(Boolean);
    return sheet ? parse(sheet) : null;
  };
  return {
    file: fileName,
    totals,
    cats: parseFirst(parseCategoryValues, SHEET_NAMES.categories, SHEET_NAMES.quantities),
    assets: parseFirst(parseQuantities, SHEET_NAMES.quantities),
    plan: parseFirst(parsePlannedCategoryWeights, SHEET_NAMES.plan),
    subPlans: parseFirst(parsePlannedWeightsWithinCategories, SHEET_NAMES.subPlansMisspelt, SHEET_NAMES.subPlans),
    notes: parseFirst(parseNotes, SHEET_NAMES.notes) ?? [],
    month: findReportMonth(totals),
    ...(hasMonthlyRows(totals) && { summary: true }),
  };
}

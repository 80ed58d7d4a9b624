import type { Amounts } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { SHEETS } from '../monthly/layout';
import type { Sheet } from '../read/sheet';
import type { WorkbookRead } from '../read/workbook';
import { type CategoryRow, parseCategories } from './categories';
import { type Note, parseNotes } from './notes';
import { parsePlan, parseSubPlans } from './plans';
import { parseAssets, type Quantities } from './quantities';
import { isSummary, monthOf, parseTotals, type TotalRow } from './totals';

/** What one monthly workbook tells. */
export interface ParsedWorkbook {
  file: string;
  totals: TotalRow[] | null;
  cats: CategoryRow[] | null;
  assets: Quantities | null;
  plan: Amounts | null;
  subPlans: Record<string, Amounts> | null;
  notes: Note[];
  /** "YYYY-MM" */
  month: string | null;
  /** Its rows are the months of a year, not days. */
  summary?: true;
}

function findTotals({ sheets, byName }: WorkbookRead): TotalRow[] {
  for (const sheet of [byName.get(SHEETS.totals), byName.get(SHEETS.assetValues), ...sheets]) {
    const totals = sheet && parseTotals(sheet);
    if (totals) return totals;
  }
  return [];
}

export function parseWorkbook(workbook: WorkbookRead, file: string): ParsedWorkbook {
  const totals = findTotals(workbook);
  if (totals.length === 0) {
    throw new Error(T('В файле «{f}» не найден лист с динамикой портфеля ($, Руб, BTC)', { f: file }));
  }
  /** Reads the first of these sheets that the workbook has. */
  const from = <V>(parse: (sheet: Sheet) => V, ...names: string[]): V | null => {
    const sheet = names.map((name) => workbook.byName.get(name)).find(Boolean);
    return sheet ? parse(sheet) : null;
  };
  return {
    file,
    totals,
    cats: from(parseCategories, SHEETS.categories, SHEETS.quantities),
    assets: from(parseAssets, SHEETS.quantities),
    plan: from(parsePlan, SHEETS.plan),
    subPlans: from(parseSubPlans, SHEETS.subPlansMisspelt, SHEETS.subPlans),
    notes: from(parseNotes, SHEETS.notes) ?? [],
    month: monthOf(totals),
    ...(isSummary(totals) && { summary: true }),
  };
}

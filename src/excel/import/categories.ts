import { createAmounts } from '../../diary/document/computed-diary';
import type { Amounts, Day } from '../../diary/types';
import { LABEL_PATTERNS, FIRST_DAY_ROW, HEADER_ROW, TITLE_ROW } from '../monthly/layout';
import { normCat } from '../monthly/names';
import type { ImportedSheet } from '../read/sheet';
import {
  dateColumn,
  findDateColumns,
  findDayRows,
  type HeaderCell,
  headerMap,
  getNumberAt,
  listStoredCells,
} from './find-cells';

export interface CategoryRow {
  d: Day;
  cats: Amounts;
}

/** The headers of the block in dollars, without those of changes. */
function dollarHeaders(sheet: ImportedSheet): HeaderCell[] {
  const titles = headerMap(sheet, TITLE_ROW);
  const [start = Infinity] = titles.findLast(([, text]) => LABEL_PATTERNS.dollarBlock.test(text)) ?? [];
  const [end = Infinity] = titles.find(([column, text]) => column > start && LABEL_PATTERNS.anyBlock.test(text)) ?? [];
  return headerMap(sheet, HEADER_ROW).filter(
    ([column, text]) => column >= start && column < end && !LABEL_PATTERNS.change.test(text),
  );
}

/** Each category's value in dollars by days; null when the sheet has no such block. */
export function parseCategories(sheet: ImportedSheet): CategoryRow[] | null {
  const headers = dollarHeaders(sheet);
  const [first = -1] = headers[0] ?? [];
  const days = dateColumn(sheet, FIRST_DAY_ROW, first);
  if (days < 0) return null;
  // A block of rubles without a title is known by its own dates.
  const end = findDateColumns(sheet, FIRST_DAY_ROW).find((column) => column > first) ?? Infinity;
  const names = new Map(headers.filter(([column]) => column < end).map(([column, text]) => [column, normCat(text)]));

  return findDayRows(sheet, FIRST_DAY_ROW, days).flatMap(([row, d]) => {
    const cats = createAmounts();
    for (const [column] of listStoredCells(sheet, row)) {
      const name = names.get(column);
      const value = getNumberAt(sheet, row, column);
      if (name !== undefined && value !== undefined) cats[name] = (cats[name] ?? 0) + value;
    }
    return Object.keys(cats).length > 0 ? { d, cats } : [];
  });
}

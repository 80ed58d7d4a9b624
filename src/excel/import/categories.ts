/** Reads the values of the categories from a monthly report. */
import { createAmounts } from '../../diary/document/computed-diary';
import type { Amounts, Day } from '../../diary/types';
import { LABEL_PATTERNS, FIRST_DAY_ROW, HEADER_ROW, TITLE_ROW } from '../monthly/layout';
import { normalizeCategoryName } from '../monthly/names';
import type { ImportedSheet } from '../read/sheet';
import {
  findFirstDateColumn,
  findDateColumns,
  findRowsWithDate,
  type HeaderCell,
  listHeaderCells,
  getNumberAt,
  listNonEmptyCells,
} from './find-cells';

export interface CategoryRow {
  d: Day;
  cats: Amounts;
}

/**
 * Returns the headers of the columns with the categories' values in dollars. The columns with the changes of these
 * values are left out.
 */
function findDollarHeaders(sheet: ImportedSheet): HeaderCell[] {
  const titles = listHeaderCells(sheet, TITLE_ROW);
  const [start = Infinity] = titles.findLast(([, text]) => LABEL_PATTERNS.dollarBlock.test(text)) ?? [];
  const [end = Infinity] = titles.find(([column, text]) => column > start && LABEL_PATTERNS.anyBlock.test(text)) ?? [];
  return listHeaderCells(sheet, HEADER_ROW).filter(
    ([column, text]) => column >= start && column < end && !LABEL_PATTERNS.change.test(text),
  );
}

/** Returns each category's value in dollars by day, or null if the sheet has no such table. */
export function parseCategoryValues(sheet: ImportedSheet): CategoryRow[] | null {
  const headers = findDollarHeaders(sheet);
  const [first = -1] = headers[0] ?? [];
  const dayColumn = findFirstDateColumn(sheet, FIRST_DAY_ROW, first);
  if (dayColumn < 0) return null;
  // The next table, in rubles, may have no title. It begins at its own column of dates.
  const end = findDateColumns(sheet, FIRST_DAY_ROW).find((column) => column > first) ?? Infinity;
  const names = new Map(
    headers.filter(([column]) => column < end).map(([column, text]) => [column, normalizeCategoryName(text)]),
  );

  return findRowsWithDate(sheet, FIRST_DAY_ROW, dayColumn).flatMap(([row, d]) => {
    const cats = createAmounts();
    for (const [column] of listNonEmptyCells(sheet, row)) {
      const name = names.get(column);
      const value = getNumberAt(sheet, row, column);
      if (name !== undefined && value !== undefined) cats[name] = (cats[name] ?? 0) + value;
    }
    return Object.keys(cats).length > 0 ? { d, cats } : [];
  });
}

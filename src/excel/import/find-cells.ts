/**
 * Finds headers, dates and numbers on sheets that were edited by hand. Only stored cells are read, because a single
 * stray cell can make a sheet a million rows long.
 */
import type { Day } from '../../diary/types';
import { isCalendarDay } from '../../foundation/time/days';
import { isFiniteNumber } from '../../foundation/type-guards';
import type { ImportedSheet, ImportedValue } from '../read/sheet';

export type HeaderCell = [column: number, text: string];

/**
 * A column counts as a column of dates if at least `MIN_DATES` of the first `CHECKED_ROWS` rows below the headers have
 * a date in it.
 */
const CHECKED_ROWS = 6;
const MIN_DATES = 2;

export function toCellText(value: ImportedValue): string {
  return String(value ?? '').trim();
}

export function getNumberAt(sheet: ImportedSheet, row: number, column: number): number | undefined {
  const value = sheet.get(row, column);
  return isFiniteNumber(value) ? value : undefined;
}

/** Returns the indexes of all rows that have cells, in ascending order. */
export function listNonEmptyRowIndexes(sheet: ImportedSheet): number[] {
  return [...sheet.rows.keys()].toSorted((a, b) => a - b);
}

/** The cells of a row, from left to right. */
export function listNonEmptyCells(sheet: ImportedSheet, row: number): [column: number, value: ImportedValue][] {
  return Array.from(sheet.rows.get(row) ?? [], ([column, { v }]): [number, ImportedValue] => [column, v]).toSorted(
    (a, b) => a[0] - b[0],
  );
}

/** Returns the texts of a row's cells, from left to right. Empty cells are left out. */
export function listHeaderCells(sheet: ImportedSheet, row: number): HeaderCell[] {
  return listNonEmptyCells(sheet, row)
    .map(([column, value]): HeaderCell => [column, toCellText(value)])
    .filter(([, text]) => text);
}

/** Returns the first row with a matching text, or −1 if there is none down to `lastRow`. */
export function findRowWithMatchingText(
  sheet: ImportedSheet,
  lastRow: number,
  isMatch: (text: string) => boolean,
): number {
  for (let row = 0; row <= lastRow; row++)
    if (listHeaderCells(sheet, row).some(([, text]) => isMatch(text))) return row;
  return -1;
}

/** All columns of dates, from left to right. */
export function findDateColumns(sheet: ImportedSheet, firstRow: number): number[] {
  const dates = new Map<number, number>();
  for (let row = firstRow; row < firstRow + CHECKED_ROWS; row++) {
    for (const [column, value] of listNonEmptyCells(sheet, row)) {
      if (isCalendarDay(value)) dates.set(column, (dates.get(column) ?? 0) + 1);
    }
  }
  return [...dates].flatMap(([column, count]) => (count >= MIN_DATES ? column : [])).toSorted((a, b) => a - b);
}

/** Returns the first column of dates, or −1 if there is none up to `lastColumn`. */
export function findFirstDateColumn(sheet: ImportedSheet, firstRow: number, lastColumn: number): number {
  return findDateColumns(sheet, firstRow).find((column) => column <= lastColumn) ?? -1;
}

/** Returns the rows from `firstRow` on that have a date in the column `dateColumn`, each with its date. */
export function findRowsWithDate(
  sheet: ImportedSheet,
  firstRow: number,
  dateColumn: number,
): [row: number, day: Day][] {
  return listNonEmptyRowIndexes(sheet).flatMap((row): [number, Day][] => {
    const day = sheet.get(row, dateColumn);
    return row >= firstRow && isCalendarDay(day) ? [[row, day]] : [];
  });
}

/** Creates the references to cells and the quoted sheet names that an Excel workbook contains, for example "$B$3". */
import { getColumnLetters } from '../read/references';

/** Returns "B3" for row 2 and column 1, or "$B$3" if both are fixed. */
export function formatCellReference(row: number, column: number, fixedRow = false, fixedColumn = false): string {
  return `${fixedColumn ? '$' : ''}${getColumnLetters(column)}${fixedRow ? '$' : ''}${row + 1}`;
}

/** Quotes a sheet's name for a formula or a chart. */
export function quoteSheetName(name: string): string {
  return `'${name.replaceAll("'", "''")}'`;
}

/** Creates the references to cells and the quoted sheet names that an Excel workbook contains, for example "$B$3". */
import { idxToCol } from '../read/references';

/** Returns "B3" for row 2 and column 1, or "$B$3" if both are fixed. */
export function ref(row: number, column: number, fixedRow = false, fixedColumn = false): string {
  return `${fixedColumn ? '$' : ''}${idxToCol(column)}${fixedRow ? '$' : ''}${row + 1}`;
}

/** Quotes a sheet's name for a formula or a chart. */
export function quoteSheet(name: string): string {
  return `'${name.replaceAll("'", "''")}'`;
}

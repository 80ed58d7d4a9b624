import { idxToCol } from '../read/references';

/** "B3" for row 2 and column 1; "$B$3" when both are fixed. */
export function ref(row: number, column: number, fixedRow = false, fixedColumn = false): string {
  return `${fixedColumn ? '$' : ''}${idxToCol(column)}${fixedRow ? '$' : ''}${row + 1}`;
}

/** A sheet's name as formulas and charts have it. */
export function quoteSheet(name: string): string {
  return `'${name.replaceAll("'", "''")}'`;
}

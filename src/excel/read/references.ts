/**
 * Converts the cell references of a sheet, such as "B3", to row and column indexes from 0, and column indexes back to
 * letters.
 */

const BEFORE_A = 64;
const CELL_REFERENCE = /^([A-Z]+)(\d+)$/;

/** The index of a column by its letters: 0 for "A", 26 for "AA". */
export function parseColumnLetters(letters: string): number {
  let number = 0;
  for (let i = 0; i < letters.length; i++) number = number * 26 + letters.charCodeAt(i) - BEFORE_A;
  return number - 1;
}

/** The letters of each column that was converted before. They are cached, because every written cell needs them. */
const columnLetters: string[] = [];

/** The letters of a column by its index: "A" for 0, "AA" for 26. */
export function getColumnLetters(index: number): string {
  return (columnLetters[index] ??=
    (index < 26 ? '' : getColumnLetters(Math.floor(index / 26) - 1)) +
    String.fromCharCode(BEFORE_A + 1 + (index % 26)));
}

/**
 * Returns the row and the column of a reference such as "B3", both counted from 0. Returns null for any other form,
 * such as "$B$3".
 */
export function parseCellReference(reference: string): { r: number; c: number } | null {
  const found = CELL_REFERENCE.exec(reference);
  return found && { r: Number(found[2]) - 1, c: parseColumnLetters(found[1] ?? '') };
}

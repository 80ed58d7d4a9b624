/**
 * An indicator is a table with a row for each candle, whose columns are formulas over the columns before them.
 * The last row can be worked out again, so a live price costs one row however long the history is.
 */

/** Null where there is no value: before the warm-up, or where an input is unknown. */
export type ValueColumn = (number | null)[];
export type InputValues = readonly (number | null | undefined)[];

export class ColumnCalculator {
  private readonly cells: ((row: number) => void)[] = [];
  private rows = 0;

  column(formula: (row: number) => number | null): ValueColumn {
    const column: ValueColumn = [];
    this.cells.push((row) => (column[row] = formula(row)));
    return column;
  }

  /** A column whose formula carries something from row to row. What it had before the last row is kept. */
  columnWithState<State extends { value: number | null }>(
    start: State,
    next: (before: State, row: number) => State,
  ): ValueColumn {
    let at = -1;
    let before = start;
    let after = start;
    return this.column((row) => {
      if (row > at) before = after;
      at = row;
      after = next(before, row);
      return after.value;
    });
  }

  /** Two columns in one, where both are known. */
  combine(first: InputValues, second: InputValues, formula: (first: number, second: number) => number): ValueColumn {
    return this.column((row) => {
      const a = first[row];
      const b = second[row];
      return a == null || b == null ? null : formula(a, b);
    });
  }

  /** Works out the last row again, and the new ones after it. */
  fill(rows: number): void {
    for (let row = Math.max(0, this.rows - 1); row < rows; row++) for (const cell of this.cells) cell(row);
    this.rows = rows;
  }
}

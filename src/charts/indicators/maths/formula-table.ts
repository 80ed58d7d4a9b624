/**
 * Computes an indicator as a table. Each candle has a row, and each column is computed from the columns before it. A
 * live price changes only the last row, so only this row is computed again.
 */

/** The values of a column. A value is null where it can't be computed yet, or where an input is unknown. */
export type ValueColumn = (number | null)[];
export type InputValues = readonly (number | null | undefined)[];

export class ComputedColumnTable {
  private readonly formulas: ((row: number) => void)[] = [];
  private rowCount = 0;

  addColumn(formula: (row: number) => number | null): ValueColumn {
    const column: ValueColumn = [];
    this.formulas.push((row) => (column[row] = formula(row)));
    return column;
  }

  /**
   * Adds a column whose formula needs a state from the row before, such as a running sum. The state before the last row
   * is kept, so that the last row can be computed again.
   */
  addColumnWithState<State extends { value: number | null }>(
    start: State,
    next: (previousState: State, row: number) => State,
  ): ValueColumn {
    let currentRow = -1;
    let previousState = start;
    let currentState = start;
    return this.addColumn((row) => {
      if (row > currentRow) previousState = currentState;
      currentRow = row;
      currentState = next(previousState, row);
      return currentState.value;
    });
  }

  /** Adds a column that is computed from two others, where both have values. */
  addCombinedColumn(
    first: InputValues,
    second: InputValues,
    formula: (first: number, second: number) => number,
  ): ValueColumn {
    return this.addColumn((row) => {
      const a = first[row];
      const b = second[row];
      return a == null || b == null ? null : formula(a, b);
    });
  }

  /** Recomputes the last row and computes the new ones after it. */
  updateRows(newRowCount: number): void {
    for (let row = Math.max(0, this.rowCount - 1); row < newRowCount; row++)
      for (const cell of this.formulas) cell(row);
    this.rowCount = newRowCount;
  }
}

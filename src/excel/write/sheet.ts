import type { Chart } from './chart';
import { ref } from './references';
import type { CellStyle, CellStyles } from './styles';

/** Nothing, an empty text and a number that isn't finite make an empty cell, which still has its style. */
export type Value = string | number | boolean | null | undefined;

export interface ExportedCell {
  v: Value;
  s: number;
  f: string | null;
}

const LONGEST_NAME = 31;

/** A sheet being written. Rows and columns count from 0. */
export class ExportedSheet {
  readonly name: string;
  /** A row's cells stand at the places of their columns. */
  readonly rows = new Map<number, ExportedCell[]>();
  /** Widths in characters. */
  readonly cols = new Map<number, number>();
  /** Heights in points. */
  readonly heights = new Map<number, number>();
  readonly merges: string[] = [];
  charts: Chart[] = [];
  /** How many rows at the top and columns at the left stay in place. */
  freeze: { r: number; c: number } | null = null;
  /** The tab's colour, "RRGGBB". */
  tab: string | null = null;
  noGrid = false;

  readonly #styles: CellStyles;

  constructor(name: string, styles: CellStyles) {
    this.name = name.slice(0, LONGEST_NAME);
    this.#styles = styles;
  }

  /** With a formula, the value is its result. A text is never taken for a formula. */
  set(row: number, column: number, value: Value, style?: CellStyle | null, formula?: string | null): this {
    let cells = this.rows.get(row);
    if (!cells) this.rows.set(row, (cells = []));
    cells[column] = { v: value, s: this.#styles.index(style), f: formula || null };
    return this;
  }

  width(column: number, width: number): this {
    this.cols.set(column, width);
    return this;
  }

  merge(row1: number, column1: number, row2: number, column2: number): this {
    this.merges.push(`${ref(row1, column1)}:${ref(row2, column2)}`);
    return this;
  }
}

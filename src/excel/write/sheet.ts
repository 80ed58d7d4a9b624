import type { WorkbookChart } from './chart';
import { formatCellReference } from './references';
import type { CellStyle, CellStyles } from './styles';

/**
 * The value of a cell. Null, an empty text and a number that isn't finite leave the cell empty, but the cell keeps its
 * style.
 */
export type ExportedValue = string | number | boolean | null | undefined;

export interface ExportedCell {
  v: ExportedValue;
  s: number;
  f: string | null;
}

const MAX_NAME_LENGTH = 31;

/** A sheet to be written. Rows and columns are numbered from 0. */
export class ExportedSheet {
  readonly name: string;
  /** The cells of each row, indexed by column. */
  readonly rows = new Map<number, ExportedCell[]>();
  /** The column widths in characters. */
  readonly cols = new Map<number, number>();
  /** The row heights in points. */
  readonly heights = new Map<number, number>();
  readonly merges: string[] = [];
  charts: WorkbookChart[] = [];
  /** The number of rows at the top and of columns at the left that stay visible when the sheet is scrolled. */
  freeze: { r: number; c: number } | null = null;
  /** The colour of the sheet's tab as "RRGGBB". */
  tab: string | null = null;
  noGrid = false;

  readonly #styles: CellStyles;

  constructor(name: string, styles: CellStyles) {
    this.name = name.slice(0, MAX_NAME_LENGTH);
    this.#styles = styles;
  }

  /** Sets a cell. With a formula, `value` is the formula's result. A text that begins with "=" stays a text. */
  set(row: number, column: number, value: ExportedValue, style?: CellStyle | null, formula?: string | null): this {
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
    this.merges.push(`${formatCellReference(row1, column1)}:${formatCellReference(row2, column2)}`);
    return this;
  }
}

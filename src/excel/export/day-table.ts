/** A table with a row for each day and a row of totals, written column by column. */
import type { DayView } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { isoToExcelSerial } from '../../foundation/time/days';
import { FIRST_DAY_ROW, HEADER_ROW, TITLE_ROW, SHEET_LABELS } from '../monthly/layout';
import { formatCellReference } from '../write/references';
import type { ExportedSheet } from '../write/sheet';
import type { CellStyle } from '../write/styles';
import {
  DATE_STYLE,
  createNumberCellStyle,
  getColumnWidthForNumbers,
  HEADER_STYLE,
  SECONDARY_HEADER_STYLE,
  TOTAL_STYLE,
} from './styles';

/** One figure for each day. If a figure is null or undefined, the day's cell stays empty. */
export type DailyFigures = readonly (number | null | undefined)[];

/**
 * A column of figures with a total in its last row. The total is written as a number and, if possible, also as a
 * formula with the same result.
 */
class Column {
  constructor(
    private readonly sheet: ExportedSheet,
    private readonly at: number,
    private readonly figures: DailyFigures,
    private readonly fmt: string,
  ) {}

  setHeader(text: string, width: number, style = HEADER_STYLE): this {
    this.sheet.set(HEADER_ROW, this.at, text, style);
    return this.#widen(width, this.figures);
  }

  /** Sets the header in a paler style, for a column that adds details to the previous one, for example its changes. */
  setSecondaryHeader(text: string, width: number): this {
    return this.setHeader(text, width, SECONDARY_HEADER_STYLE);
  }

  setTotal(value: number | null | undefined, formula?: string, fmt = this.fmt): void {
    this.sheet.set(FIRST_DAY_ROW + this.figures.length, this.at, value, { ...TOTAL_STYLE, fmt }, formula);
    this.#widen(this.sheet.cols.get(this.at) ?? 0, [value]);
  }

  /**
   * Shows the figure of the last day in the row of totals, or nothing if that day has none. The cell contains a formula
   * only if the column has a figure for every day, because the formula counts the figures to find the last one.
   */
  setTotalToLastFigure(fmt?: string): void {
    const range = this.#range(0, true);
    const whole = this.figures.every((value) => Number.isFinite(value));
    this.setTotal(this.figures.at(-1), whole ? `INDEX(${range},COUNTA(${range}))` : undefined, fmt);
  }

  /**
   * Sets the total to the sum of all figures but the first, since the first row is normally the day before the period.
   * A table of one row gets no formula, because its range would include the total itself.
   */
  setTotalToSum(): void {
    const later = this.figures.slice(1);
    const total = sum(later, (value) => (Number.isFinite(value) ? value : 0));
    this.setTotal(total, later.length > 0 ? `SUM(${this.#range(1, false)})` : undefined);
  }

  #widen(width: number, figures: DailyFigures): this {
    this.sheet.width(this.at, getColumnWidthForNumbers(width, figures, this.fmt));
    return this;
  }

  #range(skippedRows: number, hasFixedRows: boolean): string {
    const last = FIRST_DAY_ROW + this.figures.length - 1;
    return `${formatCellReference(FIRST_DAY_ROW + skippedRows, this.at, hasFixedRows)}:${formatCellReference(last, this.at, hasFixedRows)}`;
  }
}

export class DayTable {
  constructor(
    readonly sheet: ExportedSheet,
    readonly days: readonly DayView[],
  ) {}

  /** Adds a title that spans the columns `from` to `to`. */
  addTitle(from: number, to: number, text: string, style: CellStyle): void {
    for (let column = from; column <= to; column++)
      this.sheet.set(TITLE_ROW, column, column === from ? text : null, style);
    if (to > from) this.sheet.merge(TITLE_ROW, from, TITLE_ROW, to);
  }

  /**
   * Adds a column of dates. The first such column of a sheet stays visible when the sheet is scrolled, as the headers
   * do.
   */
  addDateColumn(column: number, totalLabel: string): void {
    const { sheet, days } = this;
    sheet.set(HEADER_ROW, column, SHEET_LABELS.date, HEADER_STYLE).width(column, Math.max(13, totalLabel.length + 2));
    for (const [i, { d }] of days.entries()) sheet.set(FIRST_DAY_ROW + i, column, isoToExcelSerial(d), DATE_STYLE);
    sheet.set(FIRST_DAY_ROW + days.length, column, totalLabel, TOTAL_STYLE);
    sheet.freeze ??= { r: FIRST_DAY_ROW, c: column + 1 };
  }

  /**
   * Adds a column of figures. `formula` returns the formula of a cell. It is called only for days that have a figure.
   */
  addColumn(
    column: number,
    figures: DailyFigures,
    fmt: string,
    formula?: (row: number, day: DayView) => string | null,
  ): Column {
    const style = createNumberCellStyle(fmt);
    for (const [i, day] of this.days.entries()) {
      const row = FIRST_DAY_ROW + i;
      this.sheet.set(row, column, figures[i], style, Number.isFinite(figures[i]) ? formula?.(row, day) : null);
    }
    return new Column(this.sheet, column, figures, fmt);
  }

  /** Calculates a figure for each day from the day and the one before. The first day has none. */
  compareWithPreviousDay(
    compare: (day: DayView, before: DayView, i: number) => number | null | undefined,
  ): DailyFigures {
    return this.days.map((day, i) => {
      const before = this.days[i - 1];
      return before && compare(day, before, i);
    });
  }
}

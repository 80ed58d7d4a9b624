/** The sheet with the results of each year and each month. It is left out for a period within one month. */
import type { DayView } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { isoToExcelSerial } from '../../foundation/time/days';
import { SHEET_NAMES } from '../monthly/layout';
import type { CellStyle } from '../write/styles';
import type { Workbook } from '../write/workbook';
import { getValueInRubles, type ExportPeriod } from './export-period';
import {
  createTitleStyle,
  DOLLAR_CHANGE_FORMAT,
  PERCENT_CHANGE_FORMAT,
  RUBLE_FORMAT,
  DOLLAR_FORMAT,
  createNumberCellStyle,
  getColumnWidthForNumbers,
  HEADER_STYLE,
} from './styles';

interface PeriodResult {
  /** The first day of the year or month. */
  from: string;
  flow: number;
  pnl: number;
  ret: number;
  end: DayView;
}

/** The columns with dates and income, which are the same in the tables of years and of months. */
export const RESULTS_COLUMNS = { dates: 0, income: 2 };
export const MONTH_FORMAT = 'mm.yyyy';
const BOLD_STYLE = { bold: true, align: 'center', border: true } as const;
/** Each table begins with a row for its title and a row for its headers. */
const TITLE_ROWS = 2;

// Not translated: the texts of workbooks are Russian in every language.
const TEXTS = { years: 'Итоги по годам', year: 'Год', months: 'Итоги по месяцам', month: 'Месяц' };
// Not translated: column headers, Russian in every language.
const COLUMNS: readonly [head: string, width: number, fmt: string, of: (result: PeriodResult) => number | null][] = [
  ['Внесено ($)', 15, DOLLAR_CHANGE_FORMAT, ({ flow }) => flow],
  ['Доход ($)', 15, DOLLAR_CHANGE_FORMAT, ({ pnl }) => pnl],
  ['Доходность (%)', 16, PERCENT_CHANGE_FORMAT, ({ ret }) => ret],
  ['Стоимость на конец ($)', 25, DOLLAR_FORMAT, ({ end }) => end.usd],
  ['Стоимость на конец (руб)', 27, RUBLE_FORMAT, ({ end }) => getValueInRubles(end)],
];

/**
 * Calculates the results of each year or month. Days belong together if their dates begin with the same characters: 4
 * for a year, 7 for a month.
 */
function calculateResults({ rows, first, getReturn }: ExportPeriod, prefixLength: 4 | 7): PeriodResult[] {
  const days = rows.filter(({ d }) => d >= first.d);
  return [...new Set(days.map(({ d }) => d.slice(0, prefixLength)))].map((name) => {
    const ownDays = days.filter(({ d }) => d.startsWith(name));
    return {
      from: `${name}-01-01`.slice(0, 10),
      flow: sum(ownDays, ({ flow }) => flow),
      pnl: sum(ownDays, ({ pnl }) => pnl),
      ret: getReturn(ownDays),
      end: ownDays.at(-1) ?? first,
    };
  });
}

export function calculateMonthlyResults(period: ExportPeriod): PeriodResult[] {
  return calculateResults(period, 7);
}

/** The row of the first month. The table of months lies below the table of years, with an empty row between them. */
export function getFirstRowOfMonthlyResults(period: ExportPeriod): number {
  return TITLE_ROWS + calculateResults(period, 4).length + 1 + TITLE_ROWS;
}

export function writeResultsSheet(workbook: Workbook, period: ExportPeriod): void {
  const months = calculateMonthlyResults(period);
  if (months.length < 2) return;
  const sheet = workbook.sheet(SHEET_NAMES.results);
  sheet.tab = '2F80FF';
  const table = (
    titleRow: number,
    title: string,
    name: string,
    dates: CellStyle,
    results: readonly PeriodResult[],
  ): void => {
    for (let c = 0; c <= COLUMNS.length; c++) sheet.set(titleRow, c, c === 0 ? title : null, createTitleStyle());
    sheet.merge(titleRow, 0, titleRow, COLUMNS.length).set(titleRow + 1, 0, name, HEADER_STYLE);
    for (const [i, { from }] of results.entries())
      sheet.set(titleRow + TITLE_ROWS + i, 0, isoToExcelSerial(from), dates);
    for (const [c, [head, width, fmt, of]] of COLUMNS.entries()) {
      const values = results.map(of);
      sheet.set(titleRow + 1, 1 + c, head, HEADER_STYLE).width(1 + c, getColumnWidthForNumbers(width, values, fmt));
      for (const [i, value] of values.entries())
        sheet.set(titleRow + TITLE_ROWS + i, 1 + c, value, createNumberCellStyle(fmt));
    }
  };
  sheet.width(0, 13);
  table(0, TEXTS.years, TEXTS.year, { ...BOLD_STYLE, fmt: 'yyyy' }, calculateResults(period, 4));
  table(
    getFirstRowOfMonthlyResults(period) - TITLE_ROWS,
    TEXTS.months,
    TEXTS.month,
    { ...BOLD_STYLE, fmt: MONTH_FORMAT },
    months,
  );
}

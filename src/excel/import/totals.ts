/** Reads the portfolio's value by day, and finds out from the days which period the report covers. */
import type { Day } from '../../diary/types';
import { countDaysBetween, getYearAndMonth } from '../../foundation/time/days';
import { SHEET_LABELS } from '../monthly/layout';
import type { ImportedSheet } from '../read/sheet';
import {
  findFirstDateColumn,
  findRowsWithDate,
  findRowWithMatchingText,
  listHeaderCells,
  getNumberAt,
} from './find-cells';

type TotalFigure = 'pnl' | 'rub' | 'btc' | 'fx' | 'fxBuy' | 'btcPx';
export type TotalRow = { d: Day; usd: number } & Partial<Record<TotalFigure, number>>;

const LAST_HEADER_ROW = 4;
/**
 * The number of days between two rows from which a workbook counts as the summary of a year, with a row for each month.
 * The median of the distances is compared with this number.
 */
const SUMMARY_GAP = 20;

function findColumnsWithHeader(sheet: ImportedSheet, row: number, headerText: string): number[] {
  return listHeaderCells(sheet, row).flatMap(([column, text]) => (text === headerText ? column : []));
}

/**
 * Reads the portfolio's value and the other figures of each day. Returns null if the sheet has no table of them, and an
 * empty list if the table has no figures.
 */
export function parseTotals(sheet: ImportedSheet): TotalRow[] | null {
  const header = findRowWithMatchingText(sheet, LAST_HEADER_ROW, (text) => text === SHEET_LABELS.usd);
  const findColumns = (headerText: string): number[] => findColumnsWithHeader(sheet, header, headerText);
  const [usdColumn = -1] = findColumns(SHEET_LABELS.usd);
  const dayColumn = findFirstDateColumn(sheet, header + 1, usdColumn);
  if (dayColumn < 0) return null;

  const [sale, purchase] = findColumns(SHEET_LABELS.dollarRate);
  const columns: [TotalFigure, number | undefined][] = [
    ['pnl', findColumns(SHEET_LABELS.changeUsd)[0]],
    ['rub', findColumns(SHEET_LABELS.rub)[0]],
    ['btc', findColumns(SHEET_LABELS.btc)[0]],
    ['fx', sale],
    ['fxBuy', purchase],
    // A header that spans two rows has its text in the upper one, so the row above is searched, too.
    [
      'btcPx',
      findColumns(SHEET_LABELS.bitcoinPrice)[0] ??
        findColumnsWithHeader(sheet, header - 1, SHEET_LABELS.bitcoinPrice).at(-1),
    ],
  ];
  return findRowsWithDate(sheet, header + 1, dayColumn).flatMap(([row, d]) => {
    const usd = getNumberAt(sheet, row, usdColumn);
    if (usd === undefined) return [];
    const total: TotalRow = { d, usd };
    for (const [figure, column = -1] of columns) {
      const value = getNumberAt(sheet, row, column);
      if (value !== undefined) total[figure] = value;
    }
    return total;
  });
}

/**
 * Returns the month with the most rows, or null if there are no rows. Of two months with equally many, returns the one
 * that comes first in the table.
 */
export function findReportMonth(rows: readonly TotalRow[]): string | null {
  const counts = new Map<string, number>();
  for (const { d } of rows) counts.set(getYearAndMonth(d), (counts.get(getYearAndMonth(d)) ?? 0) + 1);
  return [...counts].toSorted((a, b) => b[1] - a[1])[0]?.[0] ?? null;
}

/** Whether the rows are the months of a year instead of days. */
export function hasMonthlyRows(rows: readonly TotalRow[]): boolean {
  const days = rows.map(({ d }) => d).toSorted();
  const gaps = days.slice(1).map((day, i) => countDaysBetween(days[i] ?? day, day));
  const median = gaps.toSorted((a, b) => a - b)[gaps.length >> 1] ?? 0;
  return rows.length >= 3 && median >= SUMMARY_GAP;
}

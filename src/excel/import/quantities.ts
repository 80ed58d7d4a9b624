/** Reads the quantities and prices of assets from a monthly report. */
import type { Day } from '../../diary/types';
import { LABEL_PATTERNS, FIRST_DAY_ROW, HEADER_ROW, TITLE_ROW, SHEET_LABELS } from '../monthly/layout';
import { normalizeTicker } from '../monthly/names';
import type { ImportedSheet } from '../read/sheet';
import {
  findFirstDateColumn,
  findRowsWithDate,
  listHeaderCells,
  getNumberAt,
  listNonEmptyCells,
  toCellText,
} from './find-cells';

export interface ImportedHolding {
  q: number;
  /** The price of one unit in dollars. */
  p: number;
}

export interface QuantityRow {
  d: Day;
  assets: Record<string, ImportedHolding>;
}

export interface QuantityTable {
  tickers: string[];
  rows: QuantityRow[];
}

/** Adds up two holdings with the same ticker. The price is their average, weighted by quantity. */
function combineHoldings(one: ImportedHolding | undefined, other: ImportedHolding): ImportedHolding {
  if (!one) return other;
  const q = one.q + other.q;
  return { q, p: q ? (one.q * one.p + other.q * other.p) / q : other.p };
}

/**
 * Reads the table of quantities, in which each asset has a column of quantities and a column of prices. Returns null if
 * the sheet has no such table.
 */
export function parseQuantities(sheet: ImportedSheet): QuantityTable | null {
  if (!LABEL_PATTERNS.quantities.test(toCellText(sheet.get(TITLE_ROW, 0)))) return null;
  const tickers = new Map(
    listHeaderCells(sheet, HEADER_ROW)
      .filter(
        ([column, text]) =>
          text !== SHEET_LABELS.price && toCellText(sheet.get(HEADER_ROW, column + 1)) === SHEET_LABELS.price,
      )
      .map(([column, text]) => [column, normalizeTicker(text)]),
  );
  const [first] = tickers.keys();
  if (first === undefined) return null;

  const rows = findRowsWithDate(sheet, FIRST_DAY_ROW, findFirstDateColumn(sheet, FIRST_DAY_ROW, first)).flatMap(
    ([row, d]) => {
      const assets = Object.create(null) as QuantityRow['assets'];
      for (const [column] of listNonEmptyCells(sheet, row)) {
        const ticker = tickers.get(column);
        if (ticker === undefined) continue;
        const [q, p] = [getNumberAt(sheet, row, column), getNumberAt(sheet, row, column + 1)];
        if (q !== undefined && p !== undefined) assets[ticker] = combineHoldings(assets[ticker], { q, p });
      }
      return Object.keys(assets).length > 0 ? { d, assets } : [];
    },
  );
  return { tickers: [...tickers.values()], rows };
}

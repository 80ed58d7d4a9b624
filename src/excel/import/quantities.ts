import type { Day } from '../../diary/types';
import { ANCHORS, FIRST_DAY_ROW, HEADER_ROW, TITLE_ROW, WORDS } from '../monthly/layout';
import { normTicker } from '../monthly/names';
import type { Sheet } from '../read/sheet';
import { dateColumn, dayRows, headerMap, numberAt, storedCells, textOf } from './locate';

export interface Holding {
  q: number;
  /** Dollars for one unit. */
  p: number;
}

export interface QuantityRow {
  d: Day;
  assets: Record<string, Holding>;
}

export interface Quantities {
  tickers: string[];
  rows: QuantityRow[];
}

/** One ticker may have two pairs of columns: together they are worth what both are. */
function together(one: Holding | undefined, other: Holding): Holding {
  if (!one) return other;
  const q = one.q + other.q;
  return { q, p: q ? (one.q * one.p + other.q * other.p) / q : other.p };
}

/** The assets by days, each a column of quantities with one of prices beside it; null when the sheet has none. */
export function parseAssets(sheet: Sheet): Quantities | null {
  if (!ANCHORS.quantities.test(textOf(sheet.get(TITLE_ROW, 0)))) return null;
  const tickers = new Map(
    headerMap(sheet, HEADER_ROW)
      .filter(([column, text]) => text !== WORDS.price && textOf(sheet.get(HEADER_ROW, column + 1)) === WORDS.price)
      .map(([column, text]) => [column, normTicker(text)]),
  );
  const [first] = tickers.keys();
  if (first === undefined) return null;

  const rows = dayRows(sheet, FIRST_DAY_ROW, dateColumn(sheet, FIRST_DAY_ROW, first)).flatMap(([row, d]) => {
    const assets = Object.create(null) as QuantityRow['assets'];
    for (const [column] of storedCells(sheet, row)) {
      const ticker = tickers.get(column);
      if (ticker === undefined) continue;
      const [q, p] = [numberAt(sheet, row, column), numberAt(sheet, row, column + 1)];
      if (q !== undefined && p !== undefined) assets[ticker] = together(assets[ticker], { q, p });
    }
    return Object.keys(assets).length > 0 ? { d, assets } : [];
  });
  return { tickers: [...tickers.values()], rows };
}

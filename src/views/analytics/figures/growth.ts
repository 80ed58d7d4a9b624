/** One unit of money in the portfolio against one in bitcoin. */
import { isFiat } from '../../../diary/document/currencies';
import { retIn, getRateOfDay } from '../../../diary/rates/day-in-currency';
import type { Day, DayView } from '../../../diary/types';
import { type DayPoint, createDayPoint } from './buckets';
import { addDays } from '../../../foundation/time/days';

export interface GrowthRow {
  d: Day;
  /** The chained returns, 1 before the first day; null between reports that lie far apart. */
  index: number | null;
  /** Bitcoin's price in the currency. */
  btc: number | null;
}

export function calculateGrowth(all: readonly DayView[], cur: string, closes: ReadonlyMap<Day, number>): GrowthRow[] {
  const converted = isFiat(cur) || cur === 'USDC';
  const rows: GrowthRow[] = [];
  let rate: number | null = null;
  let index = 1;
  const price = (usd: number | undefined): number | null => (!usd ? null : !converted ? usd : rate && usd * rate);

  for (const view of all) {
    const before = rows.at(-1)?.d;
    if (before && view.gap) {
      for (let d = addDays(before, 1); d < view.d; d = addDays(d, 1)) {
        rows.push({ d, index: null, btc: price(closes.get(d)) });
      }
    }
    index *= 1 + (retIn(view, cur) ?? 0);
    rate = getRateOfDay(view, cur, true) || rate;
    // A closed day has looked at its own bitcoin already, and writing out its assets is dear.
    const held = view.src === 'excel' ? view.a?.['BTC']?.p : undefined;
    rows.push({ d: view.d, index, btc: price(view.btcPx || held || closes.get(view.d)) });
  }
  return rows;
}

/**
 * The whole history of one column as fractions, 0 at the close before that day: the first day's own result counts, as it
 * does in the return of the same days. Bitcoin begins with its first price where none is known before.
 */
export function createGrowthLine(rows: readonly GrowthRow[], column: 'index' | 'btc', from: Day | null): DayPoint[] {
  const start = Math.max(
    0,
    rows.findIndex(({ d }) => !from || d >= from),
  );
  const base =
    column === 'index'
      ? (rows.slice(0, start).findLast(({ index }) => index !== null)?.index ?? 1)
      : (rows[start - 1]?.btc ?? rows.slice(start).find(({ btc }) => btc !== null)?.btc);
  return rows.map((row) => {
    const value = row[column];
    return createDayPoint(row.d, value === null || !base ? null : value / base - 1);
  });
}

/** Compares the growth of the portfolio with that of bitcoin, day by day. */
import { isFiat } from '../../../diary/document/currencies';
import { retIn, getDayExchangeRate } from '../../../diary/rates/day-in-currency';
import type { Day, DayView } from '../../../diary/types';
import { type DayPoint, createDayPoint } from './buckets';
import { addDays } from '../../../foundation/time/days';

export interface GrowthRow {
  d: Day;
  /**
   * How much one unit of money has grown to by the end of the day, by the daily returns. Null for days without figures
   * between two reports.
   */
  index: number | null;
  /** Bitcoin's price in the chosen currency. */
  btc: number | null;
}

export function comparePortfolioWithBitcoin(
  dayViews: readonly DayView[],
  currency: string,
  bitcoinClosingPrices: ReadonlyMap<Day, number>,
): GrowthRow[] {
  const needsRate = isFiat(currency) || currency === 'USDC';
  const rows: GrowthRow[] = [];
  let rate: number | null = null;
  let index = 1;
  const convertPrice = (dollars: number | undefined): number | null =>
    !dollars ? null : !needsRate ? dollars : rate && dollars * rate;

  for (const view of dayViews) {
    const previousDay = rows.at(-1)?.d;
    if (previousDay && view.gap) {
      for (let d = addDays(previousDay, 1); d < view.d; d = addDays(d, 1)) {
        rows.push({ d, index: null, btc: convertPrice(bitcoinClosingPrices.get(d)) });
      }
    }
    index *= 1 + (retIn(view, currency) ?? 0);
    rate = getDayExchangeRate(view, currency, true) || rate;
    // A closed day has bitcoin's price in `btcPx`. Only imported days read the price from their assets, because a
    // closed day would first have to compute them, which is slow.
    const assetPrice = view.src === 'excel' ? view.a?.['BTC']?.p : undefined;
    rows.push({ d: view.d, index, btc: convertPrice(view.btcPx || assetPrice || bitcoinClosingPrices.get(view.d)) });
  }
  return rows;
}

/**
 * Returns one column as a line of fractions that is 0 at the end of the day before `from`, so that the first day's own
 * return is included. If bitcoin has no price on that day, its line starts from its first known price.
 */
export function createGrowthChartLine(
  rows: readonly GrowthRow[],
  column: 'index' | 'btc',
  firstDay: Day | null,
): DayPoint[] {
  const start = Math.max(
    0,
    rows.findIndex(({ d }) => !firstDay || d >= firstDay),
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

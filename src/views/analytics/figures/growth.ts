/** Compares the growth of the portfolio with that of bitcoin, day by day. */
import { isNonDollarFiat } from '../../../diary/document/currencies';
import { getDayReturnInCurrency, getDayExchangeRate } from '../../../diary/rates/day-in-currency';
import type { Day, DayView } from '../../../diary/types';
import { type DayPoint, createDayPoint } from './buckets';
import { addDays } from '../../../foundation/time/days';

export interface GrowthRow {
  d: Day;
  /**
   * What one unit of money, invested before the first day, is worth at the end of this day. Null for a day without
   * figures.
   */
  index: number | null;
  /** Bitcoin's price in the chosen currency. Null if the price or the exchange rate isn't known. */
  btc: number | null;
}

export function listDailyGrowthAndBitcoinPrices(
  dayViews: readonly DayView[],
  currency: string,
  bitcoinClosingPrices: ReadonlyMap<Day, number>,
): GrowthRow[] {
  const needsRate = isNonDollarFiat(currency) || currency === 'USDC';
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
    index *= 1 + (getDayReturnInCurrency(view, currency) ?? 0);
    rate = getDayExchangeRate(view, currency, true) || rate;
    // Past days store bitcoin's price in `btcPx`. The price is read from the day's assets only for imported days,
    // because calculating the assets of other days is slow.
    const assetPrice = view.src === 'excel' ? view.a?.['BTC']?.p : undefined;
    rows.push({ d: view.d, index, btc: convertPrice(view.btcPx || assetPrice || bitcoinClosingPrices.get(view.d)) });
  }
  return rows;
}

/**
 * Returns the growth of the portfolio ("index") or of bitcoin's price ("btc") as fractions. Growth is measured from the
 * end of the day before `growthStartDay`, so that the return of `growthStartDay` itself is included. If bitcoin's price
 * on the day before is unknown, the next known price is used instead. The line also covers earlier days.
 */
export function createRebasedGrowthLine(
  rows: readonly GrowthRow[],
  column: 'index' | 'btc',
  growthStartDay: Day | null,
): DayPoint[] {
  const start = Math.max(
    0,
    rows.findIndex(({ d }) => !growthStartDay || d >= growthStartDay),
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

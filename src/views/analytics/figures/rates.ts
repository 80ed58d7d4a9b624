/** The daily exchange rates of a national currency, and how they changed the value of deposits. */
import { getDayExchangeRate } from '../../../diary/rates/day-in-currency';
import type { Day, DayView } from '../../../diary/types';
import { type DayPoint, createDayPoint } from './buckets';

/**
 * Returns the rate at which dollars are sold for a national currency on a day. If no rate is stored for the day, this
 * is usually the latest earlier rate. If only a later rate is known, returns null.
 */
export function getDollarSellingRate(view: DayView, currency: string): number | null {
  if (currency === 'RUB') return view.fx || null;
  return view.fxGuessed?.includes(currency) ? null : view.fxs?.[currency] || null;
}

export function getDollarBuyingRate(view: DayView, currency: string): number | null {
  return (currency === 'RUB' ? view.fxBuy : view.fxb?.[currency]) || null;
}

interface Deposit {
  op: { d: Day };
  /** The amount paid, in the currency of the deposit, which isn't always the ruble. */
  rub: number;
  /** The deposit's value in dollars at the time of the deposit. */
  usd0: number;
}

/**
 * Returns the total gain or loss that the exchange rate has caused, for each day since the first deposit. The deposits
 * must be sorted from newest to oldest.
 */
export function calculateCumulativeExchangeRateGains(
  dayViews: readonly DayView[],
  deposits: readonly Deposit[],
  currency: string,
  fallbackRate: number,
): DayPoint[] {
  const remaining = [...deposits];
  const points: DayPoint[] = [];
  let paid = 0;
  let dollars = 0;
  for (const view of dayViews) {
    for (let deposit = remaining.at(-1); deposit && deposit.op.d <= view.d; deposit = remaining.at(-1)) {
      paid += deposit.rub;
      dollars += deposit.usd0;
      remaining.pop();
    }
    const rate = (currency === 'RUB' ? view.fx : getDayExchangeRate(view, currency)) || fallbackRate;
    if (remaining.length < deposits.length) points.push(createDayPoint(view.d, rate ? dollars * rate - paid : null));
  }
  return points;
}

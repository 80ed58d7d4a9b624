/** The daily exchange rates of a national currency, and how they changed the value of deposits. */
import { getRateOfDay } from '../../../diary/rates/day-in-currency';
import type { Day, DayView } from '../../../diary/types';
import { type DayPoint, createDayPoint } from './buckets';

/** Returns null if the rate was copied from a later day. */
export function getSellingRate(view: DayView, cur: string): number | null {
  if (cur === 'RUB') return view.fx || null;
  return view.fxGuessed?.includes(cur) ? null : view.fxs?.[cur] || null;
}

export function getBuyingRate(view: DayView, cur: string): number | null {
  return (cur === 'RUB' ? view.fxBuy : view.fxb?.[cur]) || null;
}

interface Deposit {
  op: { d: Day };
  /** The amount paid in the currency, whichever it is. */
  rub: number;
  /** The dollars received for it. */
  usd0: number;
}

/**
 * Returns, for each day since the first deposit, the gain or loss that the exchange rate has caused. The deposits must
 * be sorted from newest to oldest.
 */
export function calculateRevaluation(
  all: readonly DayView[],
  deposits: readonly Deposit[],
  cur: string,
  rateNow: number,
): DayPoint[] {
  const waiting = [...deposits];
  const points: DayPoint[] = [];
  let paid = 0;
  let dollars = 0;
  for (const view of all) {
    for (let next = waiting.at(-1); next && next.op.d <= view.d; next = waiting.at(-1)) {
      paid += next.rub;
      dollars += next.usd0;
      waiting.pop();
    }
    const rate = (cur === 'RUB' ? view.fx : getRateOfDay(view, cur)) || rateNow;
    if (waiting.length < deposits.length) points.push(createDayPoint(view.d, rate ? dollars * rate - paid : null));
  }
  return points;
}

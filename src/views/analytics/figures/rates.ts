/** A country's money against the dollar, day by day. */
import { getRateOfDay } from '../../../diary/rates/day-in-currency';
import type { Day, DayView } from '../../../diary/types';
import { type DayPoint, createDayPoint } from './buckets';

/** A rate that was copied from a later day is not that day's. */
export function getSellingRate(view: DayView, cur: string): number | null {
  if (cur === 'RUB') return view.fx || null;
  return view.fxGuessed?.includes(cur) ? null : view.fxs?.[cur] || null;
}

export function getBuyingRate(view: DayView, cur: string): number | null {
  return (cur === 'RUB' ? view.fxBuy : view.fxb?.[cur]) || null;
}

interface Deposit {
  op: { d: Day };
  /** Paid in the currency, and dollars received for it. */
  rub: number;
  usd0: number;
}

/** What the dollar's rate had made of the deposits by each day since the first one. They come newest first. */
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

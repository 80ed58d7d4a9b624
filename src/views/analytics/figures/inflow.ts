/**
 * Money that was brought into or taken out of the portfolio, including the user's corrections.
 * A day without stored closing prices and without an imported report has no figures. Money that moved on such a day is
 * counted on the next day with figures, or on the last one if there is no later one. Money from before the first day
 * with figures is counted on its own day.
 */
import type { DatePeriod } from '../../../app/kit/periods';
import type { FlowItem } from '../../../diary/ledger/flows';
import type { DayRates } from '../../../diary/rates/day-in-currency';
import type { Day, DayView } from '../../../diary/types';
import { MONEY_EPSILON } from '../../../diary/ledger/allocation';
import { countEntriesBefore } from '../../../diary/document/search-by-day';
import { getBucketEnd, groupByTimeframe, type AnalyticsTimeframe, isDayInPeriod } from './buckets';
import { addDays } from '../../../foundation/time/days';
import { sum } from '../../../foundation/lists';

export interface InflowItem {
  /**
   * The day on which the money is counted. If the day of the payment has no figures, this is usually the next day that
   * has figures. Money from before the first day with figures is counted on the day of the payment.
   */
  d: Day;
  usd: number;
  item: FlowItem;
}

export interface InflowBucket {
  /** The first day of the bucket, which is a week, month, quarter or year. */
  b: Day;
  /** The money that was brought into the portfolio, in the selected currency. */
  inn: number;
  /** The money that was taken out of the portfolio, in the selected currency, as 0 or a negative number. */
  out: number;
}

/**
 * Returns the first day with figures on or after `day`, or the last day with figures if all of them are earlier.
 * Undefined if no day has figures.
 */
function findCountingView(dayViews: readonly DayView[], day: Day): DayView | undefined {
  return dayViews[countEntriesBefore(dayViews, day)] ?? dayViews.at(-1);
}

/**
 * Whether the day's inflow is calculated from the operations. False for days of imported reports, because the reports
 * state the inflow themselves. Also false if the holdings on the previous day with figures are unknown.
 */
const isComputedFromLedger = ({ src, gap }: DayView): boolean => src !== 'excel' && !gap;

/**
 * Returns all inflows sorted by the day on which they are counted. The caller must pass the items of the whole diary,
 * in any order.
 */
export function listInflowItems(dayViews: readonly DayView[], items: readonly FlowItem[]): InflowItem[] {
  const firstDay = dayViews[0]?.d ?? '';
  return items
    .map((item): InflowItem => {
      const view = findCountingView(dayViews, item.d);
      const { d, kind, flow, orig } = item;
      if (!view || d < firstDay) return { d, usd: flow, item };
      const isCounted = kind === 'excel' || kind === 'manual' || isComputedFromLedger(view);
      return { d: view.d, usd: isCounted ? flow : flow - orig, item };
    })
    .toSorted((a, b) => (a.d === b.d ? 0 : a.d < b.d ? -1 : 1));
}

/** The data for converting dollar amounts of different days into the currency `cur`. */
export interface InflowConversion {
  all: readonly DayView[];
  cur: string;
  /**
   * Converts an amount in dollars with the exchange rates of `view`, or with the current ones if `view` is undefined.
   * Returns null if there is no rate.
   */
  convert(dollars: number, view: DayRates | undefined, currency: string): number | null;
  /** Returns the exchange rates of a day that is earlier than all days with figures. */
  ratesThen?(day: Day): DayRates | null;
}

/**
 * Converts a dollar amount with the operation's own exchange rate, or else with the rate of the day on which the inflow
 * is counted. Returns null if there is no rate.
 */
export function convertInflowFromDollars(
  { all: dayViews, cur: currency, convert, ratesThen }: InflowConversion,
  { d, rates }: FlowItem,
  dollars: number,
): number | null {
  const ownRate = rates?.[currency];
  if (ownRate) return dollars * ownRate;
  const earlierRates = dayViews[0] && d < dayViews[0].d ? ratesThen?.(d) : null;
  return convert(dollars, earlierRates ?? findCountingView(dayViews, d), currency);
}

/**
 * Returns the total deposits and the total withdrawals for each bucket, such as a week or a month. A deposit and a
 * withdrawal on the same day don't cancel each other out.
 */
export function sumDepositsAndWithdrawalsByBucket(
  conversion: InflowConversion,
  items: readonly FlowItem[],
  period: DatePeriod,
  timeframe: AnalyticsTimeframe,
): InflowBucket[] {
  const inflows = listInflowItems(conversion.all, items)
    .filter(({ d }) => isDayInPeriod(period, d))
    .map(({ d, usd: dollars, item }) => ({ d, amount: convertInflowFromDollars(conversion, item, dollars) ?? 0 }))
    .filter(({ amount }) => Math.abs(amount) >= MONEY_EPSILON);
  return groupByTimeframe(inflows, timeframe).map(({ b, items: amounts }) => ({
    b,
    inn: sum(amounts, ({ amount }) => Math.max(0, amount)),
    out: sum(amounts, ({ amount }) => Math.min(0, amount)),
  }));
}

/**
 * Returns the first and the last day whose inflow is counted in a bucket, such as one month of a chart. Inflow on a day
 * without figures is counted on the next day that has figures. So the range includes days without figures right before
 * the bucket, and excludes those at the bucket's end.
 */
export function getInflowDateRangeOfBucket(
  dayViews: readonly DayView[],
  bucketStart: Day,
  timeframe: AnalyticsTimeframe,
  period: DatePeriod,
): { from: Day; to: Day } {
  const end = getBucketEnd(bucketStart, timeframe);
  const from = period.from && period.from > bucketStart ? period.from : bucketStart;
  const to = period.to && period.to < end ? period.to : end;
  const lastView = dayViews.findLast(({ d }) => d <= to);
  if (!lastView || lastView.d < from) return { from, to };
  const previousView = dayViews.findLast(({ d }) => d < from);
  return { from: previousView ? addDays(previousView.d, 1) : from, to: lastView.live ? to : lastView.d };
}

/**
 * Money from outside, with the corrections made by hand. A view counts what came since the view before it, so a day without a
 * view is counted with the next one. Only the days before the first view stand by themselves.
 */
import type { DatePeriod } from '../../../app/kit/periods';
import type { FlowItem } from '../../../diary/ledger/flows';
import type { DayRates } from '../../../diary/rates/day-in-currency';
import type { Day, DayView } from '../../../diary/types';
import { MONEY_EPSILON } from '../../../diary/ledger/allocation';
import { countEntriesBefore } from '../../../diary/document/search-by-day';
import { bucketEnd, groupByBucket, type AnalyticsTimeframe, within } from './buckets';
import { addDays } from '../../../foundation/time/days';
import { sum } from '../../../foundation/lists';

export interface Inflow {
  /** The day that counts it. */
  d: Day;
  usd: number;
  item: FlowItem;
}

export interface InflowBucket {
  b: Day;
  inn: number;
  /** 0 or less. */
  out: number;
}

/** The first view on or after the day; the last one for a day after all. */
function viewThatCounts(all: readonly DayView[], day: Day): DayView | undefined {
  return all[countEntriesBefore(all, day)] ?? all.at(-1);
}

/** A report says itself what came by its day, and where the history begins anew nobody knows what was there before. */
const isOfLedger = ({ src, gap }: DayView): boolean => src !== 'excel' && !gap;

/** `items`: the whole diary's, in any order. */
export function listInflows(all: readonly DayView[], items: readonly FlowItem[]): Inflow[] {
  const first = all[0]?.d ?? '';
  return items
    .map((item): Inflow => {
      const view = viewThatCounts(all, item.d);
      const { d, kind, flow, orig } = item;
      if (!view || d < first) return { d, usd: flow, item };
      const isCounted = kind === 'excel' || kind === 'manual' || isOfLedger(view);
      return { d: view.d, usd: isCounted ? flow : flow - orig, item };
    })
    .toSorted((a, b) => (a.d === b.d ? 0 : a.d < b.d ? -1 : 1));
}

/** How a card turns dollars into its currency. */
export interface InflowConversion {
  all: readonly DayView[];
  cur: string;
  /** Null where there is no rate. */
  convert(usd: number, view: DayRates | undefined, cur: string): number | null;
  /** Of a day before all of them. */
  ratesThen?(day: Day): DayRates | null;
}

/** At the operation's own rate, else at that of the day that counts it. */
export function convertInflow(
  { all, cur, convert, ratesThen }: InflowConversion,
  { d, rates }: FlowItem,
  usd: number,
): number | null {
  const own = rates?.[cur];
  if (own) return usd * own;
  const earlier = all[0] && d < all[0].d ? ratesThen?.(d) : null;
  return convert(usd, earlier ?? viewThatCounts(all, d), cur);
}

/** What came and what was taken out, also within one day. */
export function sumInflowByBucket(
  counting: InflowConversion,
  items: readonly FlowItem[],
  period: DatePeriod,
  tf: AnalyticsTimeframe,
): InflowBucket[] {
  const moved = listInflows(counting.all, items)
    .filter(({ d }) => within(period, d))
    .map(({ d, usd, item }) => ({ d, amount: convertInflow(counting, item, usd) ?? 0 }))
    .filter(({ amount }) => Math.abs(amount) >= MONEY_EPSILON);
  return groupByBucket(moved, tf).map(({ b, items: of }) => ({
    b,
    inn: sum(of, ({ amount }) => Math.max(0, amount)),
    out: sum(of, ({ amount }) => Math.min(0, amount)),
  }));
}

/** The days whose money a bucket counts: its own inside the period, moved where days at its edges have no view. */
export function getCountedDayRange(
  all: readonly DayView[],
  bucket: Day,
  tf: AnalyticsTimeframe,
  period: DatePeriod,
): { from: Day; to: Day } {
  const end = bucketEnd(bucket, tf);
  const from = period.from && period.from > bucket ? period.from : bucket;
  const to = period.to && period.to < end ? period.to : end;
  const last = all.findLast(({ d }) => d <= to);
  if (!last || last.d < from) return { from, to };
  const before = all.findLast(({ d }) => d < from);
  return { from: before ? addDays(before.d, 1) : from, to: last.live ? to : last.d };
}

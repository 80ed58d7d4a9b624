/** The money that flows into and out of the spot Bitcoin ETFs, summed over time. Amounts are in millions of dollars. */
import type { DayValue, EtfFlows, FlowRow } from './types';
import { addDays, firstOfMonth, getToday, parseIsoDay } from '../../foundation/time/days';
import { isUsTradingDay } from '../shares/holidays';
import { round } from '../../foundation/helpers';
import { sum } from '../../foundation/lists';

export type FlowInterval = 'D' | 'W' | 'M';

export interface EtfStats {
  /** The last day whose total flow is known, with this flow. */
  last: DayValue | null;
  /** The total flow of the 7 days up to the last reported one. */
  w: number;
  /** The total flow of the 30 days up to the last reported one. */
  m: number;
  /** The total flow of the 91 days up to the last reported one. */
  q: number;
  /** The total flow of the 365 days up to the last reported one. */
  y: number;
  /** The total flow of the whole history. */
  all: number;
  /** The first day that is included in `all`, the total flow of the whole history. */
  first: string | null;
  /** Whether `all`, the total flow of the whole history, was summed from monthly figures. */
  byMonths: boolean;
  /** The flows of the newest day if some funds haven't reported theirs yet; null otherwise. */
  partial: FlowRow | null;
}

const sumFlows = (rows: readonly DayValue[]): number => sum(rows, ([, flow]) => flow);

export function listReportedDailyFlows({ rows = [] }: EtfFlows): DayValue[] {
  return rows.flatMap(([day, flow]): DayValue[] => (flow == null ? [] : [[day, flow]]));
}

function getIntervalStart(day: string, interval: FlowInterval): string {
  if (interval === 'W') return addDays(day, -((parseIsoDay(day).getDay() + 6) % 7));
  return interval === 'M' ? firstOfMonth(day) : day;
}

/**
 * Flows over at most this many days are summed from daily figures. For longer periods, the source's monthly figures are
 * used, too.
 */
const SUMMED_BY_DAYS = 30;
/** The most days in a row without trading: a weekend and a holiday. */
const LONGEST_BREAK = 3;

function isTradingDayMissing(days: readonly DayValue[], from: string, to: string): boolean {
  const known = new Set(days.map(([day]) => day));
  for (let day = from; day <= to; day = addDays(day, 1)) if (isUsTradingDay(day) && !known.has(day)) return true;
  return false;
}

/**
 * Returns the daily flows in `days`, and the source's weekly or monthly sums for the time before them in `older`. If
 * the daily flows begin in the middle of a week or month, the source's sum replaces the daily flows of that week or
 * month, provided that this sum exists and that flows of a later week or month are known.
 */
function combineKnownFlows(data: EtfFlows, interval: FlowInterval): { older: DayValue[]; days: DayValue[] } {
  const days = listReportedDailyFlows(data);
  const first = days[0]?.[0];
  const rows = { D: [], W: data.weeks, M: data.months }[interval] ?? [];
  if (!first) return { older: rows, days };
  const begun = getIntervalStart(first, interval);
  const next = days.find(([day]) => getIntervalStart(day, interval) > begun)?.[0];
  // When the first days of a month are missing, the source's sum is used as soon as the month is over.
  const whole =
    rows.some(([day]) => getIntervalStart(day, interval) === begun) && next && isTradingDayMissing(days, begun, first);
  const from = whole ? getIntervalStart(next, interval) : begun;
  return {
    older: rows.filter(([day]) => getIntervalStart(day, interval) < from),
    days: days.filter(([day]) => day >= from),
  };
}

/** Sums the flows of the last week, month, quarter and year, and of all time. */
export function sumFundFlows(data: EtfFlows): EtfStats {
  const { rows = [], cum = [], months = [] } = data;
  const days = listReportedDailyFlows(data);
  const last = days.at(-1) ?? null;
  const start = (count: number): string => addDays(last?.[0] ?? getToday(), 1 - count);
  const ofDays = (count: number): number => sumFlows(days.filter(([day]) => day >= start(count)));
  const withMonths = (count: number): number => {
    const { older, days: newer } = combineKnownFlows(data, 'M');
    const months = older.filter(([month]) => month >= firstOfMonth(start(count)));
    return round(sumFlows(newer.filter(([day]) => day >= start(count))) + sumFlows(months), 1);
  };
  const byMonths = cum.length === 0 && months.length > 0;
  const newest = rows.at(-1);
  return {
    last,
    w: ofDays(7),
    m: ofDays(SUMMED_BY_DAYS),
    q: withMonths(91),
    y: withMonths(365),
    all: cum.at(-1)?.[1] ?? (byMonths ? round(sumFlows(months), 1) : sumFlows(days)),
    first: (cum.length > 0 && data.launch) || ((byMonths ? months : rows)[0]?.[0] ?? null),
    byMonths,
    partial: newest && newest[1] == null ? newest : null,
  };
}

/**
 * Whether the known flows begin at least `dayCount` days before the latest one. They may begin a few days late, because
 * the period can start on days without trading. Gaps aren't checked. Also true without any flows.
 */
export function hasFlowHistoryForDays(data: EtfFlows, dayCount: number): boolean {
  const { older, days } = combineKnownFlows(data, 'M');
  const first = (older[0] ?? days[0])?.[0];
  const last = days.at(-1)?.[0];
  return !first || !last || first <= addDays(last, 1 - dayCount + LONGEST_BREAK);
}

/**
 * Whether the flows of all trading days are known for the `calendarDayCount` days up to the last reported one. If not,
 * a sum over these days would be wrong. Also true if no daily flows are known at all.
 */
export function hasFlowsOfEveryTradingDay(data: EtfFlows, calendarDayCount: number): boolean {
  const { older, days } =
    calendarDayCount > SUMMED_BY_DAYS
      ? combineKnownFlows(data, 'M')
      : { older: [], days: listReportedDailyFlows(data) };
  const last = days.at(-1)?.[0];
  if (!last) return true;
  const months = new Set(older.map(([month]) => firstOfMonth(month)));
  const reported = new Set(days.map(([day]) => day));
  for (let day = addDays(last, 1 - calendarDayCount); day < last; day = addDays(day, 1)) {
    if (months.has(firstOfMonth(day)) || !isUsTradingDay(day)) continue;
    if (!reported.has(day)) return false;
  }
  return true;
}

export function sumFlowsByInterval(data: EtfFlows, interval: FlowInterval): DayValue[] {
  const sums = new Map<string, number>();
  const { older, days } = combineKnownFlows(data, interval);
  for (const [day, flow] of [...older, ...days]) {
    const key = getIntervalStart(day, interval);
    sums.set(key, (sums.get(key) ?? 0) + flow);
  }
  return [...sums].toSorted(([a], [b]) => a.localeCompare(b));
}

/**
 * Returns the total flow since the launch, by day. If the source doesn't publish this total, it is calculated, and the
 * earliest values may then be monthly.
 */
export function getCumulativeFundFlows(data: EtfFlows): DayValue[] {
  if (data.cum?.length) return data.cum;
  let sum = 0;
  const { older, days } = combineKnownFlows(data, 'M');
  return [...older, ...days].map(([day, flow]) => [day, (sum += flow)]);
}

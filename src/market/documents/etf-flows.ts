/** The money that came into the spot Bitcoin funds, summed over time. Amounts are in millions of dollars. */
import type { DayValue, EtfFlows, FlowRow } from './types';
import { addDays, firstOfMonth, dayNow, parseIso } from '../../foundation/time/days';
import { round } from '../../foundation/helpers';
import { sum } from '../../foundation/lists';

export type FlowStep = 'D' | 'W' | 'M';

export interface EtfStats {
  /** The last day with a total. */
  last: DayValue | null;
  /** Of 7, 30, 91 and 365 days up to it, and of all time. */
  w: number;
  m: number;
  q: number;
  y: number;
  all: number;
  /** Since when `all` counts, and whether it is a sum of months. */
  first: string | null;
  byMonths: boolean;
  /** A day for which not all funds have reported. */
  partial: FlowRow | null;
}

/** Days without trading: a weekend and a holiday. */
const LONGEST_BREAK = 3;

const total = (rows: readonly DayValue[]): number => sum(rows, ([, flow]) => flow);

export function reportedDays({ rows = [] }: EtfFlows): DayValue[] {
  return rows.flatMap(([day, flow]): DayValue[] => (flow == null ? [] : [[day, flow]]));
}

function bucket(day: string, step: FlowStep): string {
  if (step === 'W') return addDays(day, -((parseIso(day).getDay() + 6) % 7));
  return step === 'M' ? firstOfMonth(day) : day;
}

/** The source's weeks or months before the one in which the days begin. */
function beforeDays(data: EtfFlows, step: FlowStep): DayValue[] {
  const first = reportedDays(data)[0]?.[0];
  const rows = { D: [], W: data.weeks, M: data.months }[step] ?? [];
  return rows.filter(([day]) => !first || bucket(day, step) < bucket(first, step));
}

export function etfStats(data: EtfFlows): EtfStats {
  const { rows = [], cum = [], months = [] } = data;
  const days = reportedDays(data);
  const last = days.at(-1) ?? null;
  const start = (count: number): string => addDays(last?.[0] ?? dayNow(), 1 - count);
  const ofDays = (count: number): number => total(days.filter(([day]) => day >= start(count)));
  const withMonths = (count: number): number => {
    const older = beforeDays(data, 'M').filter(([month]) => month >= firstOfMonth(start(count)));
    return round(ofDays(count) + total(older), 1);
  };
  const byMonths = cum.length === 0 && months.length > 0;
  const newest = rows.at(-1);
  return {
    last,
    w: ofDays(7),
    m: ofDays(30),
    q: withMonths(91),
    y: withMonths(365),
    all: cum.at(-1)?.[1] ?? (byMonths ? round(total(months), 1) : total(days)),
    first: (cum.length > 0 && data.launch) || ((byMonths ? months : rows)[0]?.[0] ?? null),
    byMonths,
    partial: newest && newest[1] == null ? newest : null,
  };
}

/** Whether the flows are known for so many days up to the last: three weeks' sum is no year's. */
export function reachesBack(data: EtfFlows, count: number): boolean {
  const days = [...beforeDays(data, 'M'), ...reportedDays(data)];
  const [first, last] = [days[0]?.[0], days.at(-1)?.[0]];
  return !first || !last || first <= addDays(last, 1 - count + LONGEST_BREAK);
}

export function flowsBy(data: EtfFlows, step: FlowStep): DayValue[] {
  const sums = new Map<string, number>();
  for (const [day, flow] of [...beforeDays(data, step), ...reportedDays(data)]) {
    const key = bucket(day, step);
    sums.set(key, (sums.get(key) ?? 0) + flow);
  }
  return [...sums].toSorted(([a], [b]) => a.localeCompare(b));
}

/** The sum since the launch: the source's own, else counted here. */
export function etfCum(data: EtfFlows): DayValue[] {
  if (data.cum?.length) return data.cum;
  let sum = 0;
  return [...beforeDays(data, 'M'), ...reportedDays(data)].map(([day, flow]) => [day, (sum += flow)]);
}

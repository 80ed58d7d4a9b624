/**
 * Money from outside, with the corrections made by hand. A view's flow is that of all days since the view before it,
 * so a day without a view is counted with the next one. Only the days before the first view stand by themselves.
 */
import type { Period } from '../../../app/kit/periods';
import type { FlowItem } from '../../../diary/ledger/flows';
import type { Amounts, Day, DayView, LiveView } from '../../../diary/types';
import { NO_MONEY } from '../../../diary/ledger/allocation';
import { ownFlow } from '../../../diary/rates/rates';
import { bucketEnd, inBuckets, type Tf, within } from './buckets';
import { addDays } from '../../../foundation/time/days';
import { sum } from '../../../foundation/lists';

/** The engine's two answers about the money flow. */
export interface Flows {
  flowItems(from: Day | null, to: Day | null): FlowItem[];
  inflowAdj(): Amounts;
}

export interface DayInflow {
  d: Day;
  usd: number;
  /** Whose rates it is counted at. */
  view: DayView;
  /** Of money that came as such, what it is more than those dollars. */
  own?: Amounts | undefined;
}

export interface InflowBucket {
  b: Day;
  inn: number;
  /** 0 or less. */
  out: number;
}

/** The first view on or after the day; the last one for a day after all. */
export function viewThatCounts(all: readonly DayView[], day: Day): DayView | undefined {
  return all.find(({ d }) => d >= day) ?? all.at(-1);
}

function flowOf(view: DayView | LiveView): number {
  return ('inflow' in view ? view.inflow : view.flow) || 0;
}

export function dailyInflow(all: readonly DayView[], flows: Flows): DayInflow[] {
  const first = all[0];
  if (!first) return [];
  const ownOf = (items: readonly FlowItem[]): Amounts | undefined =>
    ownFlow(
      first,
      items.flatMap(({ own = [] }) => own),
    ).flowOwn;
  const early = flows.flowItems(null, addDays(first.d, -1)).toReversed();
  const before = inBuckets(early, 'D').map(({ b, items }) => ({
    d: b,
    usd: sum(items, ({ flow }) => flow),
    view: first,
    own: ownOf(items),
  }));
  const days: DayInflow[] = all.map((view) => ({ d: view.d, usd: flowOf(view), view, own: view.flowOwn }));
  // While no day is closed, today's inflow is that of the whole diary.
  if (first.live && days[0] && early.length > 0) {
    days[0].usd -= sum(early, ({ orig }) => orig);
    days[0].own = ownOf(flows.flowItems(first.d, null));
  }
  for (const [day, usd] of Object.entries(flows.inflowAdj())) {
    const counting = day < first.d ? undefined : days.find(({ d, view }) => d >= day || view.live);
    if (counting) counting.usd += usd;
  }
  return [...before, ...days];
}

/** `convert` gives null where there is no rate. `cur`: what it converts into. */
export function inflowBuckets(
  days: readonly DayInflow[],
  period: Period,
  tf: Tf,
  convert: (usd: number, view: DayView) => number | null,
  cur = '',
): InflowBucket[] {
  const moved = days
    .filter(({ d, usd }) => usd !== 0 && within(period, d))
    .map(({ d, usd, view, own }) => ({ d, amount: (convert(usd, view) ?? 0) + (own?.[cur] ?? 0) }))
    .filter(({ amount }) => Math.abs(amount) >= NO_MONEY);
  return inBuckets(moved, tf).map(({ b, items }) => ({
    b,
    inn: sum(items, ({ amount }) => Math.max(0, amount)),
    out: sum(items, ({ amount }) => Math.min(0, amount)),
  }));
}

/** The days whose money a bucket counts: its own inside the period, moved where days at its edges have no view. */
export function countedDays(all: readonly DayView[], bucket: Day, tf: Tf, period: Period): { from: Day; to: Day } {
  const end = bucketEnd(bucket, tf);
  const from = period.from && period.from > bucket ? period.from : bucket;
  const to = period.to && period.to < end ? period.to : end;
  const last = all.findLast(({ d }) => d <= to);
  if (!last || last.d < from) return { from, to };
  const before = all.findLast(({ d }) => d < from);
  return { from: before ? addDays(before.d, 1) : from, to: last.live ? to : last.d };
}

/** Assigns the diary's trades, deposits and withdrawals to the bars on which they are marked. */
import { areArraysShallowEqual } from '../../foundation/lists';
import { findLastPointIndexUpTo, getAverageIntervalMs } from './points';
import type { ChartData, ChartPoint, TradeMark, MarkSide } from './types';

export const MARK_SIDES: readonly MarkSide[] = ['buy', 'sell', 'in', 'out'];

export type BarMarks = Record<MarkSide, TradeMark[]>;
type MarksByBarIndex = ReadonlyMap<number, BarMarks>;

const cachedMarks = new WeakMap<object, { bars: string; marks: readonly TradeMark[]; by: MarksByBarIndex }>();

function groupMarksByBar(
  marks: readonly TradeMark[],
  points: readonly ChartPoint[],
  barLengthMs: number,
): MarksByBarIndex {
  const by = new Map<number, BarMarks>();
  const end = (points.at(-1)?.t ?? -Infinity) + barLengthMs;
  for (const mark of marks) {
    const index = mark && mark.t < end ? findLastPointIndexUpTo(points, mark.t) : -1;
    if (index < 0) continue;
    const ofBar = by.get(index) ?? { buy: [], sell: [], in: [], out: [] };
    ofBar[MARK_SIDES.includes(mark.side) ? mark.side : 'buy'].push(mark);
    by.set(index, ofBar);
  }
  return by;
}

/**
 * Returns the marks of trades, deposits and withdrawals by the index of their bar. The result is cached until the bars
 * or the marks change.
 */
export function getTradeMarksByBar(
  { data }: { data: ChartData<ChartPoint> | null },
  points: readonly ChartPoint[],
): MarksByBarIndex {
  const marks = data?.marks;
  if (!marks) return new Map();
  const bars = `${points.length} ${points[0]?.t} ${points.at(-1)?.t}`;
  const cached = cachedMarks.get(data);
  if (cached?.bars === bars && areArraysShallowEqual(cached.marks, marks)) return cached.by;
  const by = groupMarksByBar(marks, points, data.tfMs || getAverageIntervalMs(points));
  cachedMarks.set(data, { bars, marks: [...marks], by });
  return by;
}

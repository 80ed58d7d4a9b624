/** Assigns the diary's trades, deposits and withdrawals to the bars on which they are marked. */
import { areArraysShallowEqual } from '../../foundation/lists';
import { formatIsoDay } from '../../foundation/time/days';
import { DAY } from '../../foundation/time/durations';
import { findLastPointIndexUpTo, getAverageIntervalMs } from './points';
import { isDiaryDay } from './time-labels';
import type { ChartData, ChartPoint, TradeMark, MarkSide } from './types';

export const MARK_SIDES: readonly MarkSide[] = ['buy', 'sell', 'in', 'out'];

export type BarMarks = Record<MarkSide, TradeMark[]>;
type MarksByBarIndex = ReadonlyMap<number, BarMarks>;

const cachedMarks = new WeakMap<object, { bars: string; marks: readonly TradeMark[]; by: MarksByBarIndex }>();

/**
 * Returns the index of the bar on which a trade is marked, or −1 if there is none. Daily and longer candles of markets
 * stand for dates and don't begin at midnight on the device, so they are found by the trade's day. Otherwise a share
 * that was bought in California after the close would be marked on the next session's candle.
 */
function findBarOfMark({ t, d }: TradeMark, points: readonly ChartPoint[], barLengthMs: number): number {
  const isByDate = d && barLengthMs >= DAY && !isDiaryDay(points[0]?.t ?? 0);
  // Noon in UTC lies within the date's candle at all exchanges, and also within the diary's day on the Azores, where
  // midnight is that of UTC only in summer.
  const time = isByDate ? Date.parse(d) + DAY / 2 : t;
  const last = points.at(-1)?.t ?? -Infinity;
  // In Asia, a day's first trades are made before its candle begins, so the last candle shows them until then. The last
  // candle also shows the other trades of its own day, because many trades have no exact time and count as the last of
  // the day, when a stock exchange has long been closed.
  const isShown = Math.min(t, time) < last + barLengthMs || d === formatIsoDay(new Date(last));
  return isShown ? findLastPointIndexUpTo(points, time) : -1;
}

function groupMarksByBar(
  marks: readonly TradeMark[],
  points: readonly ChartPoint[],
  barLengthMs: number,
): MarksByBarIndex {
  const by = new Map<number, BarMarks>();
  for (const mark of marks) {
    const index = mark ? findBarOfMark(mark, points, barLengthMs) : -1;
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

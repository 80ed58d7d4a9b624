/** How a period went, in the display currency: figures only, no markup. */
import { calculateTodayChange } from '../../app/kit/today-change';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import type { Day, LiveView } from '../../diary/types';
import { addDays, dayStartMs, firstOfMonth } from '../../foundation/time/days';
import { series } from '../../market/series';

/** The periods of the return card, each as its button and as the words after «Доходность · ». */
export const PERIODS = [
  ['1D', 'День', 'за день'],
  ['1W', 'Неделя', 'за неделю'],
  ['MTD', 'Месяц', 'с начала месяца'],
  ['YTD', 'Год', 'с начала года'],
  ['ALL', 'Всё', 'за всё время'],
] as const;

export type PeriodCode = (typeof PERIODS)[number][0];

/** The chosen period; anything unknown reads as the day. */
export function findPeriod(code: unknown): (typeof PERIODS)[number] {
  return PERIODS.find(([known]) => known === code) ?? PERIODS[0];
}

function firstDay(code: PeriodCode, today: Day): Day | null {
  switch (code) {
    case '1D':
      return today;
    case '1W':
      return addDays(today, -6);
    case 'MTD':
      return firstOfMonth(today);
    case 'YTD':
      return `${today.slice(0, 4)}-01-01`;
    case 'ALL':
      return null;
  }
}

export interface PeriodFigures {
  income: number | null;
  /** On the money invested where that is known, a fraction. */
  ret: number | null;
  /** What the assets themselves returned, when that tells another story. */
  own: number | null;
}

/** As it is shown, to a hundredth of a per cent. */
function shownSign(fraction: number): number {
  return Math.sign(Math.round(fraction * 10_000));
}

/** A percentage point apart, or one above zero and one below. */
function differ(money: number, own: number): boolean {
  return shownSign(money) !== shownSign(own) || Math.abs(money - own) >= 0.01 - 1e-12;
}

/** Null for a period without any day. */
export function calculatePeriodFigures(code: PeriodCode, live: LiveView, cur: string): PeriodFigures | null {
  if (code === '1D') return { ...calculateTodayChange(live, cur), own: null };
  const stats = engine.stats(firstDay(code, live.d), null, live, cur);
  if (!stats) return null;
  const { pnl, mwr, twr } = stats;
  return { income: pnl, ret: vc.retOf(stats), own: mwr !== null && differ(mwr, twr) ? twr : null };
}

const MOST_POINTS = 120;

/** Evenly chosen points; the first and the last always stay. */
export function downsample(points: readonly number[], most = MOST_POINTS): number[] {
  const last = points.length - 1;
  if (last < most) return [...points];
  return Array.from({ length: most }, (_, i) => points[Math.round((i * last) / (most - 1))] ?? 0);
}

/** Today's income by the end of each hour; only its two ends while nobody knows the hours. */
function incomeOfToday(live: LiveView, cur: string): number[] {
  const income = engine.pnlIn(live, cur) ?? 0;
  const now = vc.totalIn(live, cur) ?? 0;
  const hours = series.convert(series.portfolioCached('1h', dayStartMs(live.d)) ?? [], cur);
  const line = [income];
  let cameLater = 0;
  for (const { c, flow = 0, live: running } of hours.toReversed()) {
    if (!running) line.push(income - (now - c - cameLater));
    cameLater += flow;
  }
  return [0, ...line.toReversed()];
}

/** The income that had come together by the end of each day of the period, or by each hour of a single one. */
export function calculateIncomeLine(code: PeriodCode, live: LiveView, cur: string): number[] {
  if (code === '1D') return incomeOfToday(live, cur);
  let sum = 0;
  const days = engine
    .rangeViews(firstDay(code, live.d), null, live)
    .map((view) => (sum += engine.pnlIn(view, cur) ?? 0));
  return downsample([0, ...days]);
}

/** Whether an amount is a gain, a loss or nothing: in cents, in bitcoin to the last digit that is shown. */
export function getDisplayedSign(amount: number | null, cur: string): -1 | 0 | 1 {
  const units = Math.round((amount ?? 0) * (cur === 'BTC' ? 1e6 : 100));
  return units > 0 ? 1 : units < 0 ? -1 : 0;
}

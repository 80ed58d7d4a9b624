import type { ComputedDiary } from '../document/computed-diary';
import { findLastIndexUpTo } from '../document/search-by-day';
import type { Day, DayView, LiveView } from '../types';
import { addDays } from '../../foundation/time/days';

/** Every day view in day order. Read only. */
export function views({ views: list }: ComputedDiary): DayView[] {
  return list;
}

export function view({ viewByDate }: ComputedDiary, day: Day): DayView | null {
  return viewByDate.get(day) ?? null;
}

export function lastClosed({ views: list }: ComputedDiary): DayView | null {
  return list.at(-1) ?? null;
}

/** The day views, and today's at their end when that day isn't closed yet. */
export function allViews(book: ComputedDiary, live?: LiveView | null): DayView[] {
  return rangeViews(book, null, null, live);
}

/** The views from one day up to another, both included; a missing bound is open. */
export function rangeViews(
  { views: list }: ComputedDiary,
  from?: Day | null,
  to?: Day | null,
  live?: LiveView | null,
): DayView[] {
  const before = from ? findLastIndexUpTo(list, addDays(from, -1)) : -1;
  const range = list.slice(before + 1, to ? findLastIndexUpTo(list, to) + 1 : list.length);
  const last = list.at(-1);
  const open = live && (!last || live.d > last.d) && (!from || live.d >= from) && (!to || live.d <= to);
  return open ? [...range, live] : range;
}

/** The view that holds for a day: its own or the last before it; the first for earlier days, none after the last. */
export function viewAt({ views: list }: ComputedDiary, day: Day | null | undefined): DayView | null {
  const last = list.at(-1);
  if (!day || !last || day > last.d) return null;
  return list[Math.max(0, findLastIndexUpTo(list, day))] ?? null;
}

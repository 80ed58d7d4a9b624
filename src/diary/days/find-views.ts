/** Finds the calculated figures of a day or of a range of days. The record with a day's figures is called a view. */
import type { ComputedDiary } from '../document/computed-diary';
import { findLastIndexUpTo } from '../document/search-by-day';
import type { Day, DayView, LiveView } from '../types';
import { addDays } from '../../foundation/time/days';

/** The views of all closed and imported days in day order. The caller must not change the list. */
export function listDayViews({ views: list }: ComputedDiary): DayView[] {
  return list;
}

/** Returns the view of a closed or imported day, which contains the day's figures, or null if the day has none. */
export function findDayView({ viewByDate }: ComputedDiary, day: Day): DayView | null {
  return viewByDate.get(day) ?? null;
}

/** Returns the view of the last closed or imported day, which contains the day's figures, or null if there is none. */
export function getLastDayView({ views: list }: ComputedDiary): DayView | null {
  return list.at(-1) ?? null;
}

/** The views of all closed and imported days, followed by today's live view if today isn't closed yet. */
export function listDayViewsWithToday(computed: ComputedDiary, live?: LiveView | null): DayView[] {
  return listDayViewsInRange(computed, null, null, live);
}

/**
 * The views between two days, both included. Without a bound the range is open on that side. The live view is included
 * if it falls into the range and its day isn't closed yet.
 */
export function listDayViewsInRange(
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

/**
 * Returns the view of a day. If the day has none, returns the last view before it, or the first view of all if the day
 * is earlier. Returns null for a day after the last view.
 */
export function findViewCoveringDay({ views: list }: ComputedDiary, day: Day | null | undefined): DayView | null {
  const last = list.at(-1);
  if (!day || !last || day > last.d) return null;
  return list[Math.max(0, findLastIndexUpTo(list, day))] ?? null;
}

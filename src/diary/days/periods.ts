import type { Book } from '../document/book';
import { lastIndexUpTo } from '../document/last-up-to';
import type { Day, DayView, LiveView } from '../types';
import { addDays } from '../../foundation/time/days';

/** Every day view in day order. Read only. */
export function views({ views: list }: Book): DayView[] {
  return list;
}

export function view({ viewByDate }: Book, day: Day): DayView | null {
  return viewByDate.get(day) ?? null;
}

export function lastClosed({ views: list }: Book): DayView | null {
  return list.at(-1) ?? null;
}

/** The day views, and today's at their end when that day isn't closed yet. */
export function allViews(book: Book, live?: LiveView | null): DayView[] {
  return rangeViews(book, null, null, live);
}

/** The views from one day up to another, both included; a missing bound is open. */
export function rangeViews(
  { views: list }: Book,
  from?: Day | null,
  to?: Day | null,
  live?: LiveView | null,
): DayView[] {
  const before = from ? lastIndexUpTo(list, addDays(from, -1)) : -1;
  const range = list.slice(before + 1, to ? lastIndexUpTo(list, to) + 1 : list.length);
  const last = list.at(-1);
  const open = live && (!last || live.d > last.d) && (!from || live.d >= from) && (!to || live.d <= to);
  return open ? [...range, live] : range;
}

/** The view that holds for a day: its own or the last before it; the first for earlier days, none after the last. */
export function viewAt({ views: list }: Book, day: Day | null | undefined): DayView | null {
  const last = list.at(-1);
  if (!day || !last || day > last.d) return null;
  return list[Math.max(0, lastIndexUpTo(list, day))] ?? null;
}

import type { DayRecord } from '../types';

/**
 * Removes the mark `m` from a changed day of a combined portfolio, so that the day is stored. Days with this mark
 * aren't stored. They are created again from the member portfolios at every opening, and the change would be lost. Days
 * of imported reports keep the mark.
 */
function withoutCombinedMark(day: DayRecord): DayRecord {
  if (!day.m || day.src === 'excel') return day;
  const { m: _, ...own } = day;
  return own;
}

/**
 * Replaces closed days by the records that `updateDay` returns. To leave a day unchanged, `updateDay` returns the same
 * record; it must never edit a record in place.
 * Returns how many days changed. If any did, the caller must recompute the diary's figures.
 */
export function updateDayRecords(days: DayRecord[], updateDay: (day: DayRecord) => DayRecord): number {
  let changed = 0;
  for (const [place, day] of days.entries()) {
    const updated = updateDay(day);
    if (updated === day) continue;
    days[place] = withoutCombinedMark(updated);
    changed++;
  }
  return changed;
}

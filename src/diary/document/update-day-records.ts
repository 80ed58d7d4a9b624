import type { DayRecord } from '../types';

/**
 * Removes the mark of a day that a combined portfolio has taken over from its members. The combined portfolio then
 * stores the changed day in its own file. Otherwise it would look up the same figures at every opening. Days of
 * imported reports keep the mark.
 */
function withoutCombinedMark(day: DayRecord): DayRecord {
  if (!day.m || day.src === 'excel') return day;
  const { m: _, ...own } = day;
  return own;
}

/**
 * Changes closed days; no other code may do so. `updateDay` returns a new record, or the same one if nothing is to be
 * changed.
 * Returns how many days changed; the caller must rebuild the diary then.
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

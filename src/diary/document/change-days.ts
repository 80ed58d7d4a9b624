import type { DayRecord } from '../types';

/**
 * The one way to change closed days. `change` answers a new record, or the same one where nothing is to be changed.
 * Answers how many days are new. The rebuild is the caller's.
 */
export function changeDays(days: DayRecord[], change: (day: DayRecord) => DayRecord): number {
  let changed = 0;
  for (const [place, day] of days.entries()) {
    const now = change(day);
    if (now === day) continue;
    days[place] = now;
    changed++;
  }
  return changed;
}

import type { DayRecord } from '../types';

/**
 * What a sum has found out about a day that its members closed is its own: it keeps that, or it would look for it at every
 * opening. Reports are theirs alone.
 */
function known(day: DayRecord): DayRecord {
  if (!day.m || day.src === 'excel') return day;
  const { m: _, ...own } = day;
  return own;
}

/**
 * The one way to change closed days. `change` answers a new record, or the same one where nothing is to be changed.
 * Answers how many days are new. The rebuild is the caller's.
 */
export function updateDayRecords(days: DayRecord[], change: (day: DayRecord) => DayRecord): number {
  let changed = 0;
  for (const [place, day] of days.entries()) {
    const now = change(day);
    if (now === day) continue;
    days[place] = known(now);
    changed++;
  }
  return changed;
}

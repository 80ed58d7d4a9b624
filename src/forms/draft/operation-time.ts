import { engine } from '../../diary/engine';
import type { Day, EpochMilliseconds } from '../../diary/types';
import { formatIsoDay } from '../../foundation/time/days';

export interface DayAndTime {
  d: Day;
  /** The time of day as "HH:MM"; empty if the operation has none. */
  time: string;
}

/** The time of day that the form suggests for an operation of an earlier day. */
export const LAST_MINUTE_OF_DAY = '23:59';

const LAST_MS_OF_MINUTE = 59_999;
const FIRST_DAY = '1900-01-01';

export function hasValidDayFormat(day: string): boolean {
  return /^\d{4}-\d\d-\d\d$/.test(day) && day >= FIRST_DAY;
}

function isValidTime(time: string): boolean {
  return /^([01]?\d|2[0-3]):[0-5]\d$/.test(time);
}

/**
 * Returns the time of an operation, by which the operations of a day are sorted. If the user has entered a time of day,
 * the result is the end of that minute, or `now` if the minute isn't over. Without a time of day, the result is noon,
 * or `now` if it is still morning today. A stored operation keeps its time unless the user changes its day or enters
 * another time of day. A new operation of today gets `now` if the user leaves the suggested time unchanged.
 */
export function resolveOperationTime(
  { d, time }: DayAndTime,
  now: EpochMilliseconds,
  openedOperationTime?: DayAndTime & { t?: EpochMilliseconds },
): EpochMilliseconds {
  const isUnchanged = openedOperationTime?.time === time;
  if (isUnchanged && openedOperationTime.d === d && openedOperationTime.t) return openedOperationTime.t;
  const today = d === formatIsoDay(new Date(now));
  if (time) {
    const isNow = today && ((isUnchanged && !openedOperationTime.t) || time === engine.hhmm(now));
    return isNow ? now : engine.momentOf(d, time) + LAST_MS_OF_MINUTE;
  }
  if (openedOperationTime?.t && formatIsoDay(new Date(openedOperationTime.t)) === d) return openedOperationTime.t;
  const noon = engine.momentOf(d);
  return today ? Math.min(noon, now) : noon;
}

/**
 * Whether the user has typed the time of a stored operation. Otherwise the operation has the moment at which it was
 * entered.
 */
export function isTypedTime(storedTime: EpochMilliseconds): boolean {
  return storedTime % 60_000 === LAST_MS_OF_MINUTE;
}

/** Returns a Russian phrase that explains why the operation can't be on this day; null if it can. */
export function validateOperationDay(day: string, now: EpochMilliseconds): string | null {
  if (!hasValidDayFormat(day)) return 'Укажите дату';
  return day > formatIsoDay(new Date(now)) ? 'Дата не может быть в будущем' : null;
}

export function validateOperationTime({ d, time }: DayAndTime, now: EpochMilliseconds): string | null {
  if (!time) return null;
  if (!isValidTime(time)) return 'Укажите время';
  const today = d === formatIsoDay(new Date(now));
  return today && engine.momentOf(d, time) > now + 60_000 ? 'Время не может быть в будущем' : null;
}

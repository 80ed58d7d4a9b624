/**
 * Determines when an operation took place, for display and for sorting, and converts between timestamps and times of
 * day.
 */
import type { Day, EpochMilliseconds, Operation } from '../types';
import { getDayOfMoment } from '../../foundation/time/clock';
import { parseIsoDay } from '../../foundation/time/days';
import { padToTwoDigits } from '../../foundation/helpers';

const TIME_OF_DAY = /^(\d{1,2}):(\d{2})$/;

/** Formats a moment as "HH:MM" in the device's time zone. */
export function formatTimeOfDay(ms: EpochMilliseconds): string {
  const date = new Date(ms);
  return `${padToTwoDigits(date.getHours())}:${padToTwoDigits(date.getMinutes())}`;
}

/** Returns the moment of a time of day ("HH:MM") in the device's time zone, or noon if no time is given. */
export function getMomentAtTimeOfDay(day: Day, time?: string | null): EpochMilliseconds {
  const clock = TIME_OF_DAY.exec(time ?? '');
  const date = parseIsoDay(day);
  date.setHours(clock ? Number(clock[1]) : 12, clock ? Number(clock[2]) : 0, 0, 0);
  return date.getTime();
}

/** Compares two records by their day, then by their time. */
export function compareByTime(a: Pick<Operation, 'd' | 't'>, b: Pick<Operation, 'd' | 't'>): number {
  return a.d === b.d ? a.t - b.t : a.d < b.d ? -1 : 1;
}

/**
 * The sort key of an operation within its day. Staking rewards always come first: they are dated at the device's
 * midnight, and an operation that was entered in another time zone may have an earlier time.
 */
export function getSortKeyWithinDay({ t, type, gen }: Partial<Operation>): EpochMilliseconds {
  return gen && type === 'income' ? -1 : t || 0;
}

function getOwnMoment(op: Operation): EpochMilliseconds | null {
  return !op.imported && Number.isFinite(op.t) && op.t > 0 ? op.t : null;
}

/** The time of day that is shown for an operation, "HH:MM", or null when none is known. */
export function getOperationTime(op: Operation | null | undefined): string | null {
  if (!op) return null;
  if (TIME_OF_DAY.test(op.time ?? '')) return String(op.time).padStart(5, '0');
  const moment = getOwnMoment(op);
  return moment === null ? null : formatTimeOfDay(moment);
}

/**
 * Returns the moment at which a chart shows an operation. It lies on the operation's own date, even if the operation
 * was entered on another day. Noon is used if no time of day is known.
 */
export function getOperationMoment(op: Operation | null | undefined): EpochMilliseconds | null {
  if (!op?.d) return null;
  const moment = getOwnMoment(op);
  return moment !== null && getDayOfMoment(moment) === op.d ? moment : getMomentAtTimeOfDay(op.d, getOperationTime(op));
}

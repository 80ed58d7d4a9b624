/**
 * Times and dates in the time zone that the user has chosen. The days in `days.ts` begin at midnight in the device's
 * time zone instead.
 */
import { stringOrEmpty } from '../type-guards';
import { formatIsoDay, getStartOfDay } from './days';
import { MINUTE } from './durations';
import { padToTwoDigits } from '../helpers';
import { QZ } from '../qz';

const QUARTER_HOUR = 15 * MINUTE;
const MAX_CACHED_OFFSETS = 4000;

const formats = new Map<string, Intl.DateTimeFormat>();
const offsets = new Map<string, number>();

/** The time zone that the user has chosen; an empty text stands for the device's time zone. */
export function getChosenTimeZone(): string {
  const zone: unknown = QZ.engine?.get()?.settings.tz;
  return stringOrEmpty(zone);
}

function getWallClockMs(ms: number, zone: string): number {
  let format = formats.get(zone);
  if (!format) {
    format = new Intl.DateTimeFormat('en-US', {
      timeZone: zone,
      hourCycle: 'h23',
      year: 'numeric',
      month: 'numeric',
      day: 'numeric',
      hour: 'numeric',
      minute: 'numeric',
      second: 'numeric',
    });
    formats.set(zone, format);
  }
  const read: Partial<Record<Intl.DateTimeFormatPartTypes, number>> = {};
  for (const part of format.formatToParts(ms)) read[part.type] = Number(part.value);
  const { year = 0, month = 1, day = 1, hour = 0, minute = 0, second = 0 } = read;
  return Date.UTC(year, month - 1, day, hour % 24, minute, second);
}

/** The offset from UTC in minutes, positive in the east. An invalid time zone gives the device's offset. */
export function getTimeZoneOffset(ms: number, zone = getChosenTimeZone()): number {
  const device = (): number => -new Date(ms).getTimezoneOffset();
  if (!zone) return device();
  const key = `${zone} ${Math.floor(ms / QUARTER_HOUR)}`;
  const known = offsets.get(key);
  if (known !== undefined) return known;
  try {
    const offset = Math.round((getWallClockMs(ms, zone) - Math.floor(ms / 1000) * 1000) / MINUTE);
    if (offsets.size >= MAX_CACHED_OFFSETS) offsets.clear();
    offsets.set(key, offset);
    return offset;
  } catch {
    return device();
  }
}

/**
 * A date whose fields show the time of another zone. It stores that time as UTC, because the device's own time zone may
 * skip some hours.
 */
class ZonedDate extends Date {
  override getFullYear(): number {
    return this.getUTCFullYear();
  }
  override getMonth(): number {
    return this.getUTCMonth();
  }
  override getDate(): number {
    return this.getUTCDate();
  }
  override getDay(): number {
    return this.getUTCDay();
  }
  override getHours(): number {
    return this.getUTCHours();
  }
  override getMinutes(): number {
    return this.getUTCMinutes();
  }
  override getSeconds(): number {
    return this.getUTCSeconds();
  }
  override getMilliseconds(): number {
    return this.getUTCMilliseconds();
  }
}

/**
 * Returns a date whose fields (`getHours`, `getDate` and so on) show the time in the chosen time zone. Use only these
 * fields, because the date's `getTime` may be shifted.
 */
export function createZonedDate(ms: number): Date {
  const zone = getChosenTimeZone();
  return zone ? new ZonedDate(ms + getTimeZoneOffset(ms, zone) * MINUTE) : new Date(ms);
}

/** The day of a moment in the chosen time zone, as "YYYY-MM-DD". */
export function getDayOfMoment(ms: number): string {
  return formatIsoDay(createZonedDate(ms));
}

/** The moment at which a day ("YYYY-MM-DD") begins in the chosen time zone. */
export function getStartOfZonedDay(day: string): number {
  if (!getChosenTimeZone()) return getStartOfDay(day);
  const midnightUtc = Date.parse(day);
  const nearby = midnightUtc - getTimeZoneOffset(midnightUtc) * MINUTE;
  return midnightUtc - getTimeZoneOffset(nearby) * MINUTE;
}

export function formatTime(ms: number, seconds = true): string {
  const clock = createZonedDate(ms);
  const time = `${padToTwoDigits(clock.getHours())}:${padToTwoDigits(clock.getMinutes())}`;
  return seconds ? `${time}:${padToTwoDigits(clock.getSeconds())}` : time;
}

/** Times of day are shown in the zone that the user chose; days of the diary stay the device's. */
import { stringOrEmpty } from '../type-guards';
import { isoDate } from './days';
import { MINUTE } from './durations';
import { pad } from '../helpers';
import { QZ } from '../qz';

const QUARTER = 15 * MINUTE;
const OFFSETS_KEPT = 4000;

const formats = new Map<string, Intl.DateTimeFormat>();
const offsets = new Map<string, number>();

/** The chosen zone, or the empty text for the device's own. */
export function tz(): string {
  const zone: unknown = QZ.engine?.get()?.settings.tz;
  return stringOrEmpty(zone);
}

function wallClock(ms: number, zone: string): number {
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

/** Minutes east of UTC. An unusable zone counts as the device's. */
export function tzOffset(ms: number, zone = tz()): number {
  const device = (): number => -new Date(ms).getTimezoneOffset();
  if (!zone) return device();
  const key = `${zone} ${Math.floor(ms / QUARTER)}`;
  const known = offsets.get(key);
  if (known !== undefined) return known;
  try {
    const offset = Math.round((wallClock(ms, zone) - Math.floor(ms / 1000) * 1000) / MINUTE);
    if (offsets.size >= OFFSETS_KEPT) offsets.clear();
    offsets.set(key, offset);
    return offset;
  } catch {
    return device();
  }
}

/** A wall clock of another zone. It may show hours that the device's own clock skips, so it reads UTC fields. */
class WallDate extends Date {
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

/** A date whose calendar fields read the chosen zone's wall clock at that moment. Read fields only: its time value is shifted. */
export function zd(ms: number): Date {
  const zone = tz();
  return zone ? new WallDate(ms + tzOffset(ms, zone) * MINUTE) : new Date(ms);
}

export function isoAt(ms: number): string {
  return isoDate(zd(ms));
}

export function fmtTime(ms: number, seconds = true): string {
  const clock = zd(ms);
  const time = `${pad(clock.getHours())}:${pad(clock.getMinutes())}`;
  return seconds ? `${time}:${pad(clock.getSeconds())}` : time;
}

/** Formats dates and times on a chart, in the user's time zone and language. */
import { DAY, MINUTE } from '../../foundation/time/durations';
import { i18n } from '../../foundation/i18n';
import type { TimeStep } from './time-steps';
import { fmtTime, zd, isoAt, tzOffset } from '../../foundation/time/clock';
import { fmtDate } from '../../foundation/time/date-text';
import { isoDate } from '../../foundation/time/days';
import { pad } from '../../foundation/helpers';

function formatShortYear(date: Date): string {
  return pad(date.getFullYear() % 100);
}

function getMonthName(date: Date): string {
  return i18n.names('MONTHS_AXIS')[date.getMonth()] ?? '';
}

function formatDay(date: Date): string {
  const month = getMonthName(date);
  switch (i18n.lang) {
    case 'zh':
      return `${month}${date.getDate()}日`;
    case 'en':
      return `${month} ${date.getDate()}`;
    default:
      return `${date.getDate()} ${month}`;
  }
}

/**
 * Returns a text that is the same for all moments within one step of the time axis, for example within the same month.
 * The time axis can show a label at each bar where this text changes.
 */
export function getCalendarUnitKey(ms: number, { unit, count }: TimeStep): string {
  const date = zd(ms);
  const [year, month] = [date.getFullYear(), date.getMonth()];
  const minutes = date.getHours() * 60 + date.getMinutes();
  const within = (part: number): string => `${isoDate(date)} ${Math.floor(part / count)}`;
  switch (unit) {
    case 's':
      return within(minutes * 60 + date.getSeconds());
    case 'm':
      return within(minutes);
    case 'h':
      return within(date.getHours());
    case 'd':
      return String(Math.floor(Math.floor((ms + tzOffset(ms) * MINUTE) / DAY) / count));
    case 'M':
      return String(year * 12 + Math.floor(month / count));
    case 'Y':
      return String(year);
  }
}

/** Formats the label of the first bar in a calendar unit. `previousMs` is the time of the bar before it. */
export function formatTimeAxisLabel(ms: number, { unit, count }: TimeStep, previousMs: number | null): string {
  const date = zd(ms);
  const january = date.getMonth() === 0;
  switch (unit) {
    case 's':
      return fmtTime(ms);
    case 'm':
    case 'h': {
      const newDay = previousMs === null || isoAt(previousMs) !== isoDate(date);
      return newDay ? formatDay(date) : fmtTime(ms, false);
    }
    case 'd': {
      const newYear = previousMs !== null && zd(previousMs).getFullYear() !== date.getFullYear();
      return newYear && january ? String(date.getFullYear()) : formatDay(date);
    }
    case 'M':
      if (january) return String(date.getFullYear());
      return count >= 3 ? `${getMonthName(date)} ${formatShortYear(date)}` : getMonthName(date);
    case 'Y':
      return String(date.getFullYear());
  }
}

/** Formats the label of a single bar. The longer the bars are, the less precise the label is. */
export function formatBarTime(ms: number, barLengthMs: number): string {
  if (barLengthMs < DAY) return fmtTime(ms, barLengthMs < MINUTE);
  const date = zd(ms);
  if (barLengthMs < 28 * DAY) return formatDay(date);
  return barLengthMs < 365 * DAY ? `${getMonthName(date)} ${formatShortYear(date)}` : String(date.getFullYear());
}

/**
 * Formats the time of a bar, for example for the crosshair's label. `intraday` adds the time of day. `seconds` adds the
 * time of day with seconds, but leaves out the weekday and the year.
 */
export function fmtCrossTime(ms: number, intraday = false, seconds = false): string {
  const day = fmtDate(isoAt(ms), 'short');
  if (seconds) return `${day} ${fmtTime(ms)}`;
  const date = zd(ms);
  const weekday = i18n.names('WEEKDAYS')[date.getDay()] ?? '';
  const parts =
    i18n.lang === 'zh' ? [`${date.getFullYear()}年${day}`, weekday] : [weekday, day, `'${formatShortYear(date)}`];
  if (intraday) parts.push(fmtTime(ms, false));
  return parts.filter(Boolean).join(' ');
}

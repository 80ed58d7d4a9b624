/** Formats dates and times on a chart, in the user's time zone and language. */
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { i18n } from '../../foundation/i18n';
import type { TimeStep } from './time-steps';
import { formatTime, createZonedDate, getDayOfMoment, getTimeZoneOffset } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';
import { formatIsoDay, getStartOfDay } from '../../foundation/time/days';
import { padToTwoDigits } from '../../foundation/helpers';

/** Whether a daily bar is a day of the diary, which begins at midnight on the device, and not a candle of a market. */
export function isDiaryDay(t: number): boolean {
  return t % DAY !== 0 && t === getStartOfDay(formatIsoDay(new Date(t)));
}

/**
 * Returns the moment whose date and time are shown for a bar. A bar that lasts a day or longer stands for a date and
 * not for a moment. For such a bar, this is noon of its date in the chosen time zone. Candles of markets begin at
 * midnight in UTC or, at HTX, eight hours before.
 */
export function getLabelledMoment(t: number, barLengthMs: number): number {
  if (barLengthMs < DAY) return t;
  const midnight = isDiaryDay(t) ? Date.parse(formatIsoDay(new Date(t))) : Math.floor((t + 8 * HOUR) / DAY) * DAY;
  const noon = midnight + DAY / 2;
  return noon - getTimeZoneOffset(noon) * MINUTE;
}

function formatShortYear(date: Date): string {
  return padToTwoDigits(date.getFullYear() % 100);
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
  const date = createZonedDate(ms);
  const [year, month] = [date.getFullYear(), date.getMonth()];
  const minutes = date.getHours() * 60 + date.getMinutes();
  const within = (part: number): string => `${formatIsoDay(date)} ${Math.floor(part / count)}`;
  switch (unit) {
    case 's':
      return within(minutes * 60 + date.getSeconds());
    case 'm':
      return within(minutes);
    case 'h':
      return within(date.getHours());
    case 'd':
      return String(Math.floor(Math.floor((ms + getTimeZoneOffset(ms) * MINUTE) / DAY) / count));
    case 'M':
      return String(year * 12 + Math.floor(month / count));
    case 'Y':
      return String(year);
  }
}

/** Formats the label of the first bar in a calendar unit. `previousMs` is the time of the bar before it. */
export function formatTimeAxisLabel(ms: number, { unit, count }: TimeStep, previousMs: number | null): string {
  const date = createZonedDate(ms);
  const january = date.getMonth() === 0;
  switch (unit) {
    case 's':
      return formatTime(ms);
    case 'm':
    case 'h': {
      const newDay = previousMs === null || getDayOfMoment(previousMs) !== formatIsoDay(date);
      return newDay ? formatDay(date) : formatTime(ms, false);
    }
    case 'd': {
      const newYear = previousMs !== null && createZonedDate(previousMs).getFullYear() !== date.getFullYear();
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
  if (barLengthMs < DAY) return formatTime(ms, barLengthMs < MINUTE);
  const date = createZonedDate(ms);
  if (barLengthMs < 28 * DAY) return formatDay(date);
  return barLengthMs < 365 * DAY ? `${getMonthName(date)} ${formatShortYear(date)}` : String(date.getFullYear());
}

/**
 * Formats the time of a bar that begins at `t`, for example for the crosshair's label. `intraday` adds the time of day.
 * `seconds` adds the time of day with seconds, but leaves out the weekday and the year. Without either, the bar lasts a
 * day or longer.
 */
export function formatCrosshairTime(t: number, intraday = false, seconds = false): string {
  const ms = getLabelledMoment(t, intraday || seconds ? 0 : DAY);
  const day = formatDate(getDayOfMoment(ms), 'short');
  if (seconds) return `${day} ${formatTime(ms)}`;
  const date = createZonedDate(ms);
  const weekday = i18n.names('WEEKDAYS')[date.getDay()] ?? '';
  const parts =
    i18n.lang === 'zh' ? [`${date.getFullYear()}年${day}`, weekday] : [weekday, day, `'${formatShortYear(date)}`];
  if (intraday) parts.push(formatTime(ms, false));
  return parts.filter(Boolean).join(' ');
}

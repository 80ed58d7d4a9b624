/** Formats the market's large numbers, and times until a future event. */
import { T } from '../../foundation/i18n';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { formatTime, getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';
import { formatNumber } from '../../foundation/text/numbers';
import { isFiniteNumber } from '../../foundation/type-guards';

type OptionalNumber = number | null | undefined;

const useUnbreakableSpaces = (text: string): string => text.replaceAll(' ', '\u00a0');

/** Formats a mining difficulty in trillions. */
export function formatTrillions(value: OptionalNumber): string {
  return isFiniteNumber(value) ? `${formatNumber(value / 1e12, 2)} T` : '—';
}

export function formatHashRate(perSecond: OptionalNumber): string {
  return isFiniteNumber(perSecond) ? `${formatNumber(perSecond / 1e18, perSecond >= 1e20 ? 0 : 1)} EH/s` : '—';
}

/**
 * Formats a number in a unit such as "{v} млн $". The minus or plus stands before the whole text, also in languages
 * that write "$" first.
 */
function formatInUnit(phrase: string, value: number, decimals: number, sign = false): string {
  return formatNumber(value, decimals, { sign }).replace(/\d.*/, (v) => T(phrase, { v }));
}

/** Formats an amount that is given in millions of dollars. */
export function formatMillions(millions: OptionalNumber, sign = true): string {
  if (!isFiniteNumber(millions)) return '—';
  if (Math.abs(millions) >= 1000) return formatInUnit('{v} млрд $', millions / 1000, 2, sign);
  return formatInUnit('{v} млн $', millions, 1, sign);
}

/** Formats an amount in dollars as millions, billions or trillions. */
export function formatLargeDollars(dollars: OptionalNumber): string {
  if (!isFiniteNumber(dollars)) return '—';
  if (Math.abs(dollars) >= 1e12) return formatInUnit('{v} трлн $', dollars / 1e12, 2);
  if (Math.abs(dollars) >= 1e9) return formatInUnit('{v} млрд $', dollars / 1e9, 1);
  return formatInUnit('{v} млн $', dollars / 1e6, 1);
}

export function formatLargeCoinQuantity(count: OptionalNumber): string {
  if (!isFiniteNumber(count)) return '—';
  const [unit, name] = count >= 1e12 ? [1e12, 'трлн'] : count >= 1e9 ? [1e9, 'млрд'] : [1e6, 'млн'];
  return count < 1e6 ? formatNumber(count, 0) : `${formatNumber(count / unit, 2)}\u00a0${T(name)}`;
}

/**
 * Formats a remaining time as days and hours, as hours and minutes if it is less than a day, or as minutes if it is
 * less than an hour.
 */
export function formatTimeLeft(remainingMs: OptionalNumber): string {
  if (!isFiniteNumber(remainingMs)) return '';
  const minutes = Math.max(0, Math.round(remainingMs / MINUTE));
  const [d, h, m] = [Math.floor(minutes / 1440), Math.floor((minutes % 1440) / 60), minutes % 60];
  return useUnbreakableSpaces(
    d > 0 ? T('{d} д {h} ч', { d, h }) : h > 0 ? T('{h} ч {m} мин', { h, m }) : T('{m} мин', { m }),
  );
}

export function formatDayAndTime(ms: number): string {
  return `${formatDate(getDayOfMoment(ms), 'short')}, ${formatTime(ms, false)}`;
}

/** Formats the time of a moment, with its day unless that is today. */
export function formatTimeWithDayUnlessToday(ms: number): string {
  const day = getDayOfMoment(ms);
  return day === getDayOfMoment(Date.now()) ? formatTime(ms) : `${formatDate(day, 'short')} ${formatTime(ms)}`;
}

/**
 * Returns a date whose UTC fields show the device's local time. In UTC every day has 24 hours, so calculations with
 * this date are also right when daylight saving time begins or ends.
 */
function toLocalClock(ms: number): Date {
  return new Date(Math.floor(ms / 1000) * 1000 - new Date(ms).getTimezoneOffset() * MINUTE);
}

/**
 * Adds months to a date. If the resulting month has no such day, its last day is used: a month after 31 January is the
 * end of February.
 */
function addMonths(start: Date, months: number): number {
  const [year, month] = [start.getUTCFullYear(), start.getUTCMonth() + months];
  const lastDay = new Date(Date.UTC(year, month + 1, 0)).getUTCDate();
  return new Date(start).setUTCFullYear(year, month, Math.min(start.getUTCDate(), lastDay));
}

const formatCount = (phrase: string, n: number): string => useUnbreakableSpaces(T(phrase, { n: Math.floor(n) }));

/** Formats a remaining time in calendar years, months and days, and in hours, minutes and seconds. */
export function formatCountdown(ms: number): [days: string, time: string] {
  const now = Date.now();
  const [start, end] = [toLocalClock(now), toLocalClock(now + Math.max(0, ms))];
  let months = (end.getUTCFullYear() - start.getUTCFullYear()) * 12 + end.getUTCMonth() - start.getUTCMonth();
  if (months > 0 && addMonths(start, months) > end.getTime()) months--;
  const rest = Math.max(0, end.getTime() - addMonths(start, months));
  const seconds = (rest % DAY) / 1000;
  const days = [
    months >= 12 && formatCount('{n} г', months / 12),
    months > 0 && formatCount('{n} мес', months % 12),
    formatCount('{n} д', rest / DAY),
  ];
  const time = [
    formatCount('{n} ч', seconds / 3600),
    formatCount('{n} мин', (seconds % 3600) / 60),
    formatCount('{n} с', seconds % 60),
  ];
  return [days.filter(Boolean).join(' '), time.join(' ')];
}

/** Patterns that find out from the server's Russian error message why a data source failed. */
const FAILURES = { silent: /нет ответа|timeout/i, changed: /нет данных|нет таблицы|страниц/i };

/** Converts the server's error message about a data source into a short reason in the user's language. */
export function explainDataSourceError(error: string | null | undefined): string {
  const n = /HTTP (\d{3})/.exec(error ?? '')?.[1];
  if (n === '403' || n === '503') return T('сайт не пускает сервер (ошибка {n})', { n });
  if (n) return T('сайт ответил ошибкой {n}', { n });
  if (FAILURES.silent.test(error ?? '')) return T('нет ответа');
  return FAILURES.changed.test(error ?? '')
    ? T('на странице нет данных — возможно, она изменилась')
    : T('ошибка связи');
}

/**
 * Calendar days as texts "YYYY-MM-DD". Days are added and subtracted in UTC, where each has 24 hours. The moments at
 * which a day begins and ends are those of the device's time zone.
 */
import { DAY } from './durations';
import { padToTwoDigits } from '../helpers';

/** The serial number of 1970-01-01 in spreadsheets. */
const SERIAL_1970 = 25_569;
const MAX_CACHED_MIDNIGHTS = 20_000;

function parseDay(day: string): [year: number, month: number, date: number] {
  return [Number(day.slice(0, 4)), Number(day.slice(5, 7)) - 1, Number(day.slice(8, 10))];
}

function formatUtcDay(ms: number): string {
  const date = new Date(ms);
  return `${String(date.getUTCFullYear()).padStart(4, '0')}-${padToTwoDigits(date.getUTCMonth() + 1)}-${padToTwoDigits(date.getUTCDate())}`;
}

export function formatIsoDay(date: Date): string {
  return `${String(date.getFullYear()).padStart(4, '0')}-${padToTwoDigits(date.getMonth() + 1)}-${padToTwoDigits(date.getDate())}`;
}

/** Whether a value is an existing day: "2026-02-30" isn't one. */
export function isCalendarDay(value: unknown): value is string {
  return typeof value === 'string' && value.length === 10 && formatUtcDay(Date.UTC(...parseDay(value))) === value;
}

export function getToday(): string {
  return formatIsoDay(new Date());
}

export function addDays(day: string, count = 0): string {
  if (!count) return day;
  const [year, month, date] = parseDay(day);
  return formatUtcDay(Date.UTC(year, month, date + count));
}

export function countDaysBetween(from: string, to: string): number {
  return Math.round((Date.UTC(...parseDay(to)) - Date.UTC(...parseDay(from))) / DAY);
}

const midnights = new Map<string, number>();
let deviceZone = '';
let isZoneChecked = false;

/**
 * Returns a text that differs between time zones: their offsets in the winters and summers since 2010. Asking for the
 * zone's name would be more exact but is slow.
 */
function getZoneFingerprint(): string {
  const now = new Date();
  let offsets = String(now.getTimezoneOffset());
  for (let year = 2010; year <= now.getFullYear(); year++) {
    offsets += ` ${new Date(year, 0).getTimezoneOffset()} ${new Date(year, 6).getTimezoneOffset()}`;
  }
  return offsets;
}

/**
 * Clears the cached midnights if the device's time zone has changed. Calls that follow each other without an `await`
 * check this only once.
 */
function clearCacheOnZoneChange(): void {
  if (isZoneChecked) return;
  isZoneChecked = true;
  queueMicrotask(() => {
    isZoneChecked = false;
  });
  const zone = getZoneFingerprint();
  if (zone !== deviceZone) midnights.clear();
  deviceZone = zone;
}

/** The moment at which the day begins in the device's time zone. */
export function getStartOfDay(day: string): number {
  clearCacheOnZoneChange();
  const known = midnights.get(day);
  if (known !== undefined) return known;
  const ms = new Date(...parseDay(day)).getTime();
  if (midnights.size >= MAX_CACHED_MIDNIGHTS) midnights.clear();
  midnights.set(day, ms);
  return ms;
}

export function getEndOfDay(day: string): number {
  return getStartOfDay(addDays(day, 1));
}

export function parseIsoDay(day: string): Date {
  return new Date(getStartOfDay(day));
}

export function getYearAndMonth(day: string): string {
  return day.slice(0, 7);
}

export function firstOfMonth(day: string): string {
  return `${getYearAndMonth(day)}-01`;
}

export function lastOfMonth(day: string): string {
  const [year, month] = parseDay(day);
  return formatUtcDay(Date.UTC(year, month + 1, 0));
}

export function excelSerialToIso(serial: number): string {
  return formatUtcDay(Math.round((serial - SERIAL_1970) * DAY));
}

export function isoToExcelSerial(day: string): number {
  return Date.UTC(...parseDay(day)) / DAY + SERIAL_1970;
}

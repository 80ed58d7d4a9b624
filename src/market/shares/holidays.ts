/** Calculates the holidays of stock exchanges in the USA, and those that most European exchanges have in common. */
import { addDays, parseIsoDay } from '../../foundation/time/days';

/** Returns Easter Sunday in the Gregorian calendar. */
export function getEasterSunday(year: number): string {
  const golden = year % 19;
  const century = Math.floor(year / 100);
  const moon = (century - Math.floor(century / 4) - Math.floor((8 * century + 13) / 25) + 19 * golden + 15) % 30;
  const full = moon - Math.floor(moon / 28) * (1 - Math.floor(29 / (moon + 1)) * Math.floor((21 - golden) / 11));
  const weekday = (year + Math.floor(year / 4) + full + 2 - century + Math.floor(century / 4)) % 7;
  return addDays(`${year}-03-28`, full - weekday);
}

/** Returns the first day, on or after the given one, that falls on a weekday (1 is Monday). */
function findWeekdayFrom(day: string, weekday: number): string {
  return addDays(day, (weekday - parseIsoDay(day).getDay() + 7) % 7);
}

/** Returns the day on which a holiday is observed: Monday instead of Sunday, and Friday instead of Saturday. */
function getObservedDay(day: string): string {
  const weekday = parseIsoDay(day).getDay();
  return addDays(day, weekday === 0 ? 1 : weekday === 6 ? -1 : 0);
}

function listUsHolidays(year: number): readonly string[] {
  const newYear = `${year}-01-01`;
  return [
    // When New Year's Day is a Saturday, the exchanges don't close on Friday instead.
    parseIsoDay(newYear).getDay() === 6 ? newYear : getObservedDay(newYear),
    findWeekdayFrom(`${year}-01-15`, 1),
    findWeekdayFrom(`${year}-02-15`, 1),
    addDays(getEasterSunday(year), -2),
    findWeekdayFrom(`${year}-05-25`, 1),
    getObservedDay(`${year}-06-19`),
    getObservedDay(`${year}-07-04`),
    findWeekdayFrom(`${year}-09-01`, 1),
    findWeekdayFrom(`${year}-11-22`, 4),
    getObservedDay(`${year}-12-25`),
  ];
}

/**
 * Whether a day is a holiday that most European stock exchanges have in common. Single exchanges have more holidays.
 */
export function isEuropeanHoliday(day: string): boolean {
  const sunday = getEasterSunday(Number(day.slice(0, 4)));
  return /-(?:01-01|12-25|12-26)$/.test(day) || day === addDays(sunday, -2) || day === addDays(sunday, 1);
}

const usHolidays = new Map<number, ReadonlySet<string>>();

/** Whether the exchanges in the USA are open on a day. US funds report only for such days. */
export function isUsTradingDay(day: string): boolean {
  const weekday = parseIsoDay(day).getDay();
  if (weekday === 0 || weekday === 6) return false;
  const year = Number(day.slice(0, 4));
  const known = usHolidays.get(year) ?? new Set(listUsHolidays(year));
  usHolidays.set(year, known);
  return !known.has(day);
}

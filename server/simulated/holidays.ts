/**
 * The days on which the simulated stock exchanges are closed or close early, and on which central banks set no exchange
 * rate.
 */
import { getEasterSunday, isUsTradingDay } from '../../src/market/shares/holidays';
import { addDays } from '../../src/foundation/time/days';

/** Whether a day ("YYYY-MM-DD") is a holiday. */
export type HolidayCalendar = (day: string) => boolean;

/** Creates a calendar from fixed dates ("MM-DD") and from days relative to Easter Sunday. */
function createHolidayCalendar(dates: string, fromEaster: readonly number[] = []): HolidayCalendar {
  const cachedDays = new Map<string, ReadonlySet<string>>();
  const daysOf = (year: string): string[] => [
    ...dates.split(' ').map((date) => `${year}-${date}`),
    ...fromEaster.map((offset) => addDays(getEasterSunday(Number(year)), offset)),
  ];
  return (day) => {
    const year = day.slice(0, 4);
    const days = cachedDays.get(year) ?? new Set(daysOf(year));
    cachedDays.set(year, days);
    return days.has(day);
  };
}

const [GOOD_FRIDAY, EASTER_MONDAY, CORPUS_CHRISTI] = [-2, 1, 60];

export const EXCHANGE_HOLIDAYS = {
  newYork: (day) => !isUsTradingDay(day),
  london: createHolidayCalendar('01-01 12-25 12-26', [GOOD_FRIDAY, EASTER_MONDAY]),
  moscow: createHolidayCalendar('01-01 01-02 01-07 03-08 05-09 12-31'),
} satisfies Record<string, HolidayCalendar>;

const EURO = createHolidayCalendar('01-01 05-01 12-25 12-26', [GOOD_FRIDAY, EASTER_MONDAY]);

/** The holidays of central banks by currency. On these days a bank sets no rate, and the previous one stays valid. */
export const BANK_HOLIDAYS: Readonly<Record<string, HolidayCalendar | undefined>> = {
  RUB: createHolidayCalendar('01-01 01-02 01-03 01-04 01-05 01-06 01-07 01-08 02-23 03-08 05-01 05-09 06-12 11-04'),
  EUR: EURO,
  GBP: EURO,
  PLN: createHolidayCalendar('01-01 01-06 05-01 05-03 08-15 11-01 11-11 12-25 12-26', [EASTER_MONDAY, CORPUS_CHRISTI]),
  KZT: createHolidayCalendar('01-01 01-02 01-07 03-08 03-21 03-22 03-23 05-01 05-07 05-09 07-06 08-30 10-25 12-16'),
};

const isChristmasEve: HolidayCalendar = (day) => day.endsWith('12-24');

/** The days on which stock exchanges close early: Christmas Eve, and in New York also the day after Thanksgiving. */
export const EARLY_CLOSE_DAYS = {
  london: isChristmasEve,
  newYork: (day) =>
    isChristmasEve(day) ||
    (/-11-2[3-9]$/.test(day) && EXCHANGE_HOLIDAYS.newYork(addDays(day, -1)) && !EXCHANGE_HOLIDAYS.newYork(day)),
} satisfies Record<string, HolidayCalendar>;

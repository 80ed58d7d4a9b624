/** Exchange rates of national currencies, on the market and as central banks publish them. */
import { DAY, HOUR } from '../../src/foundation/time/durations';
import { BANK_HOLIDAYS } from './holidays';
import { type Bar, PriceGenerator } from './price-generator';

/** How many units of each currency one dollar costs, and the typical daily change. */
const RATES: Readonly<Record<string, readonly [units: number, swing: number]>> = {
  RUB: [79, 0.008],
  BYN: [2.95, 0.004],
  KZT: [505, 0.005],
  UAH: [42.3, 0.003],
  UZS: [12_050, 0.003],
  KGS: [87.4, 0.001],
  TJS: [9.2, 0.002],
  TMT: [3.5, 0.0001],
  AMD: [381, 0.002],
  AZN: [1.7, 0.0001],
  GEL: [2.7, 0.002],
  MDL: [16.9, 0.003],
  EUR: [0.852, 0.004],
  GBP: [0.743, 0.004],
  CHF: [0.793, 0.004],
  PLN: [3.6, 0.006],
  CZK: [20.7, 0.005],
  HUF: [328, 0.006],
  RON: [4.34, 0.004],
  RSD: [100, 0.004],
  SEK: [9.22, 0.006],
  NOK: [10.1, 0.006],
  DKK: [6.36, 0.004],
  TRY: [42.9, 0.002],
  CNY: [7.0, 0.002],
  JPY: [156, 0.005],
  INR: [89.9, 0.003],
  KRW: [1_445, 0.005],
  AED: [3.6725, 0.0001],
  ILS: [3.19, 0.005],
  THB: [31.3, 0.003],
  VND: [26_300, 0.001],
  IDR: [16_750, 0.003],
  CAD: [1.37, 0.003],
  AUD: [1.49, 0.006],
  HKD: [7.78, 0.0003],
  SGD: [1.285, 0.002],
  BRL: [5.53, 0.008],
  MXN: [17.9, 0.006],
  ARS: [1_450, 0.006],
  NGN: [1_450, 0.005],
  EGP: [47.6, 0.003],
  SAR: [3.75, 0.0001],
  ZAR: [16.7, 0.007],
};

const paths = new Map(
  Object.entries(RATES).map(([currency, [units, swing]]) => [
    currency,
    new PriceGenerator(
      `USD${currency}`,
      { price: units, swing, turnover: 1e9, follows: swing < 0.0005 ? 0 : 0.45, memory: 500, weekdays: true },
      'currencies',
    ),
  ]),
);

export const CURRENCY_CODES: readonly string[] = [...paths.keys()];

function createDollarBar(): Bar {
  return { o: 1, h: 1, l: 1, c: 1, v: 0 };
}

/** Returns how many units of a currency one dollar costs in a period, as a candle. Null for an unknown currency. */
export function getDollarRateCandle(currency: string, from: number, to: number): Bar | null {
  return currency === 'USD' ? createDollarBar() : (paths.get(currency)?.bar(from, to) ?? null);
}

/** The price of one unit of `base` in `quote` in a period, as a candle. Null if one of the currencies is unknown. */
export function getCrossRateCandle(base: string, quote: string, from: number, to: number): Bar | null {
  const [paid, bought] = [getDollarRateCandle(quote, from, to), getDollarRateCandle(base, from, to)];
  if (!paid || !bought) return null;
  const [o, c] = [paid.o / bought.o, paid.c / bought.c];
  // If neither currency is the dollar, the high and low aren't known, so the candle has only its open and close.
  const exact = base === 'USD' || quote === 'USD';
  return {
    o,
    c,
    v: paid.v + bought.v,
    h: exact ? paid.h / bought.l : Math.max(o, c),
    l: exact ? paid.l / bought.h : Math.min(o, c),
  };
}

const formatDay = (at: number): string => new Date(at).toISOString().slice(0, 10);

/** When a central bank sets its rate and when it publishes the rate, in hours after midnight (UTC). */
interface RateSchedule {
  fixedAt: number;
  publishedAt: number;
  /**
   * Set if a rate is valid from the day after it was set. The rate set on Friday is then valid from Saturday to Monday.
   */
  isForNextDay?: true;
}

const NEXT_DAY_SCHEDULE: RateSchedule = { fixedAt: 12, publishedAt: 12.5, isForNextDay: true };
const FRANKFURT_SCHEDULE: RateSchedule = { fixedAt: 13, publishedAt: 15 };
/**
 * When the official rate of each currency is set and published. A currency without an entry has `NEXT_DAY_SCHEDULE`.
 */
const RATE_SCHEDULES: Readonly<Record<string, RateSchedule | undefined>> = {
  KZT: { fixedAt: 10.5, publishedAt: 11, isForNextDay: true },
  PLN: { fixedAt: 10, publishedAt: 11 },
  CZK: { fixedAt: 13, publishedAt: 13.5 },
  TRY: { fixedAt: 12, publishedAt: 12.5 },
  ...Object.fromEntries(
    'EUR GBP CHF HUF RON SEK NOK DKK CNY JPY INR KRW ILS THB IDR CAD AUD HKD SGD BRL MXN ZAR'
      .split(' ')
      .map((currency) => [currency, FRANKFURT_SCHEDULE]),
  ),
};

export interface OfficialRate {
  /** The first day on which the rate is valid. */
  date: string;
  units: number;
}

function getRateSetOn(currency: string, workday: number): OfficialRate {
  const { fixedAt: at, isForNextDay } = RATE_SCHEDULES[currency] ?? NEXT_DAY_SCHEDULE;
  const moment = workday + at * HOUR;
  return {
    date: formatDay(workday + (isForNextDay ? DAY : 0)),
    units: getDollarRateCandle(currency, moment, moment + 1000)?.o ?? 1,
  };
}

/** The bank's last working day on or before `day`. */
function findLastWorkday(currency: string, day: number): number {
  const isHoliday = (at: number): boolean =>
    [0, 6].includes(new Date(at).getUTCDay()) || BANK_HOLIDAYS[currency]?.(formatDay(at)) === true;
  let at = day;
  while (isHoliday(at)) at -= DAY;
  return at;
}

/** The official rate for a day, or null if the bank hasn't published it yet. */
export function getOfficialDollarRate(currency: string, day: string, now = Infinity): OfficialRate | null {
  const { publishedAt, isForNextDay } = RATE_SCHEDULES[currency] ?? NEXT_DAY_SCHEDULE;
  const set = findLastWorkday(currency, Date.parse(day) - (isForNextDay ? DAY : 0));
  return set + publishedAt * HOUR <= now ? getRateSetOn(currency, set) : null;
}

/** The latest official rate that was published by the time `now`. It may be valid only from the next day. */
export function getLatestOfficialDollarRate(currency: string, now: number): OfficialRate {
  const { publishedAt } = RATE_SCHEDULES[currency] ?? NEXT_DAY_SCHEDULE;
  return getRateSetOn(currency, findLastWorkday(currency, Math.floor((now - publishedAt * HOUR) / DAY) * DAY));
}

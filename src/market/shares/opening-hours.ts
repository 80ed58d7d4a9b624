/** The trading hours of stock exchanges, with the holidays that the app knows. */
import type { Day } from '../../diary/types';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { isEuropeanHoliday, isUsTradingDay } from './holidays';

interface TradingHours {
  /** The exchanges' names at TradingView. */
  exchanges: readonly string[];
  zone: string;
  /** The opening time in hours after midnight, in the exchange's time zone. For several exchanges, the earliest one. */
  opening: number;
  /** The closing time in hours after midnight, in the exchange's time zone. For several exchanges, the latest one. */
  closing: number;
  /**
   * The weekdays on which there is no regular trading, as numbers from 0 for Sunday. If this is missing, they are
   * Saturday and Sunday.
   */
  weekend?: readonly number[];
  /** Whether the exchange has a holiday on a date. Missing if the exchange's holidays aren't known. */
  isHoliday?: (date: Day) => boolean;
  /**
   * The trading hours at weekends, since the day on which they were introduced. Weekend trades belong to the next
   * session.
   */
  weekendHours?: { since: Day; opening: number; closing: number };
}

const toHours = (hours: number, minutes: number): number => hours + minutes / 60;

const WEEKEND = [0, 6];
const FRIDAY_AND_SATURDAY = [5, 6];

const US_EXCHANGE_NAMES = ['NASDAQ', 'NYSE', 'AMEX', 'NYSEARCA', 'ARCA', 'BATS', 'CBOE'] as const;
export const US_EXCHANGES: ReadonlySet<string> = new Set(US_EXCHANGE_NAMES);

/**
 * The trading hours of stock exchanges by their names at TradingView. `yahoo-symbols.ts` must have an entry for each
 * exchange that isn't in `US_EXCHANGES`.
 */
const EXCHANGE_HOURS = [
  {
    exchanges: [...US_EXCHANGE_NAMES, 'OTC'],
    zone: 'America/New_York',
    opening: 9.5,
    closing: 16,
    isHoliday: (date) => !isUsTradingDay(date),
  },
  // Mexico and Colombia follow New York's trading hours all year.
  {
    exchanges: ['TSX', 'TSXV', 'CSE', 'NEO', 'BMV', 'BVC'],
    zone: 'America/New_York',
    opening: 9.5,
    closing: 16,
  },
  { exchanges: ['BMFBOVESPA'], zone: 'America/Sao_Paulo', opening: 10, closing: 18 },
  { exchanges: ['BCBA', 'BYMA'], zone: 'America/Argentina/Buenos_Aires', opening: 10.5, closing: 17 },
  { exchanges: ['BCS'], zone: 'America/Santiago', opening: 9.5, closing: 17 },
  { exchanges: ['BVCV'], zone: 'America/Caracas', opening: 9, closing: 13 },
  // The hours include the morning and evening sessions.
  {
    exchanges: ['MOEX'],
    zone: 'Europe/Moscow',
    opening: toHours(6, 50),
    closing: 24,
    weekendHours: { since: '2025-03-01', opening: toHours(9, 50), closing: 19 },
    isHoliday: (date) => /-(?:01-0[127]|03-08|05-09|12-31)$/.test(date),
  },
  {
    exchanges: ['LSE', 'LSIN', 'AQUIS'],
    zone: 'Europe/London',
    opening: 8,
    closing: 16.75,
    isHoliday: isEuropeanHoliday,
  },
  {
    exchanges: ['XETR', 'EURONEXT', 'MIL', 'EUROTLX', 'BME', 'SIX', 'VIE', 'OSL'],
    zone: 'Europe/Paris',
    opening: 9,
    closing: 17.75,
    isHoliday: isEuropeanHoliday,
  },
  {
    exchanges: ['OMXSTO', 'OMXCOP', 'OMXHEX', 'OMXTSE', 'OMXRSE', 'OMXVSE'],
    zone: 'Europe/Stockholm',
    opening: 9,
    closing: 17.5,
    isHoliday: isEuropeanHoliday,
  },
  {
    exchanges: ['GPW', 'NEWCONNECT', 'PSECZ', 'BET'],
    zone: 'Europe/Warsaw',
    opening: 9,
    closing: 17.25,
    isHoliday: isEuropeanHoliday,
  },
  {
    exchanges: ['TRADEGATE', 'GETTEX', 'FWB', 'SWB', 'MUN', 'BER', 'DUS', 'HAM', 'HAN'],
    zone: 'Europe/Berlin',
    opening: 7.5,
    closing: 22,
    isHoliday: isEuropeanHoliday,
  },
  { exchanges: ['OMXICE'], zone: 'Atlantic/Reykjavik', opening: 9.5, closing: 15.5 },
  { exchanges: ['BVB', 'ATHEX'], zone: 'Europe/Athens', opening: 10, closing: 18 },
  { exchanges: ['BIST'], zone: 'Europe/Istanbul', opening: 10, closing: 18.25 },
  { exchanges: ['TSE'], zone: 'Asia/Tokyo', opening: 9, closing: 15.5 },
  { exchanges: ['KRX'], zone: 'Asia/Seoul', opening: 9, closing: 15.5 },
  { exchanges: ['HKEX', 'SSE', 'SZSE'], zone: 'Asia/Hong_Kong', opening: 9.25, closing: 16.25 },
  { exchanges: ['TWSE', 'TPEX'], zone: 'Asia/Taipei', opening: 9, closing: 13.5 },
  { exchanges: ['NSE', 'BSE', 'CSELK'], zone: 'Asia/Kolkata', opening: 9.25, closing: 15.75 },
  { exchanges: ['SGX'], zone: 'Asia/Singapore', opening: 9, closing: 17.25 },
  { exchanges: ['IDX', 'SET', 'HOSE'], zone: 'Asia/Bangkok', opening: 9, closing: 16.75 },
  { exchanges: ['PSE'], zone: 'Asia/Manila', opening: 9.5, closing: 15 },
  { exchanges: ['TASE'], zone: 'Asia/Jerusalem', opening: 9.75, closing: 17.5 },
  { exchanges: ['DFM'], zone: 'Asia/Dubai', opening: 10, closing: 15 },
  {
    exchanges: ['TADAWUL', 'QSE', 'KSE'],
    zone: 'Asia/Riyadh',
    opening: 9,
    closing: 15.5,
    weekend: FRIDAY_AND_SATURDAY,
  },
  { exchanges: ['EGX'], zone: 'Africa/Cairo', opening: 10, closing: 14.5, weekend: FRIDAY_AND_SATURDAY },
  { exchanges: ['JSE'], zone: 'Africa/Johannesburg', opening: 9, closing: 17.25 },
  { exchanges: ['ASX'], zone: 'Australia/Sydney', opening: 10, closing: 16.25 },
  { exchanges: ['NZX'], zone: 'Pacific/Auckland', opening: 10, closing: 17 },
] as const satisfies readonly TradingHours[];

export type NonUsExchange = Exclude<
  (typeof EXCHANGE_HOURS)[number]['exchanges'][number],
  (typeof US_EXCHANGE_NAMES)[number]
>;

/**
 * Metals and oil are traded 23 hours a day. In New York's time, a trading day begins at 18:00 on the evening before and
 * ends at 17:00.
 */
const COMMODITY_HOURS: TradingHours = { exchanges: [], zone: 'America/New_York', opening: -6, closing: 17 };
const COMMODITY_TICKERS = new Set(['TVC:GOLD', 'TVC:SILVER', 'TVC:UKOIL', 'TVC:USOIL', 'OANDA:XAUUSD', 'OANDA:XAGUSD']);

const hoursByExchange = new Map(
  EXCHANGE_HOURS.flatMap((place: TradingHours) => place.exchanges.map((name) => [name, place] as const)),
);

const timeFormats = new Map<string, Intl.DateTimeFormat>();

/**
 * Returns the time since midnight in a time zone, in milliseconds. The formats are cached, because creating them is
 * slow.
 */
function getTimeOfDay(zone: string, now: number): number {
  let clock = timeFormats.get(zone);
  if (!clock) {
    clock = new Intl.DateTimeFormat('en-US', { timeZone: zone, hour: 'numeric', minute: 'numeric', hourCycle: 'h23' });
    timeFormats.set(zone, clock);
  }
  const [hours = 0, minutes = 0] = clock.format(now).split(':').map(Number);
  return hours * HOUR + minutes * MINUTE;
}

/**
 * Returns a time zone's offset from UTC in milliseconds. Works for offsets down to −10 hours; no exchange lies further
 * west.
 */
function getUtcOffset(zone: string, moment: number): number {
  const minute = moment - (moment % MINUTE);
  return ((getTimeOfDay(zone, minute) - (minute % DAY) + DAY + 10 * HOUR) % DAY) - 10 * HOUR;
}

export interface ExchangeSession {
  /** The trading day, as a date in the exchange's time zone. Trades at a weekend belong to the next trading day. */
  date: Day;
  start: number;
  end: number;
  /**
   * The periods in which the session's trades take place. `pace` is how much is traded in a period compared with a
   * weekday.
   */
  hours: readonly (readonly [from: number, to: number, pace: number])[];
}

const formatDay = (day: number): Day => new Date(day).toISOString().slice(0, 10);

const isWeekend = ({ weekend = WEEKEND }: TradingHours, day: number): boolean =>
  weekend.includes(new Date(day).getUTCDay());

const isTradingDay = (place: TradingHours, day: number): boolean =>
  !isWeekend(place, day) && !place.isHoliday?.(formatDay(day));

/** The amount of trading at weekends as a fraction of that on weekdays. Prices hardly change at weekends. */
const WEEKEND_PACE = 0.2;

/** Returns the days with weekend trading directly before a trading day, the latest one first. */
function listTradedWeekendDaysBefore(place: TradingHours, day: number): number[] {
  const days: number[] = [];
  const { since = '9999' } = place.weekendHours ?? {};
  for (let rest = day - DAY; !isTradingDay(place, rest) && formatDay(rest) >= since; rest -= DAY)
    if (isWeekend(place, rest) && !place.isHoliday?.(formatDay(rest))) days.push(rest);
  return days;
}

function findSession(place: TradingHours, moment: number): ExchangeSession {
  const { zone, opening, closing, weekendHours: weekends } = place;
  const offset = getUtcOffset(zone, moment);
  const hoursOn = (day: number, from: number, to: number, pace: number): ExchangeSession['hours'][number] => [
    Math.round(day + from * HOUR - offset),
    Math.round(day + to * HOUR - offset),
    pace,
  ];
  let day = Math.floor((moment + offset) / DAY) * DAY + DAY;
  // Weekend trading belongs to the session of the next trading day, so Monday's session may have begun on Saturday.
  if (weekends) while (!isTradingDay(place, day)) day += DAY;
  for (; ; day -= DAY) {
    if (!isTradingDay(place, day)) continue;
    const own = hoursOn(day, opening, closing, 1);
    const rests = weekends ? listTradedWeekendDaysBefore(place, day) : [];
    const before = rests.map((rest) => hoursOn(rest, weekends?.opening ?? 0, weekends?.closing ?? 0, WEEKEND_PACE));
    const hours = [...before.toReversed(), own];
    const [start] = hours[0] ?? own;
    if (start < moment) return { date: formatDay(day), start, end: own[1], hours };
  }
}

/**
 * The trading sessions that were already found, by trading hours and time. They are cached because a long price history
 * needs a session for every day and share.
 */
const cachedSessions = new Map<TradingHours, Map<number, ExchangeSession>>();
const MAX_CACHED_SESSIONS = 10_000;

/** Returns the last session that began before a moment. Null when the instrument's trading hours aren't known. */
export function findLastStartedTradingSession(ticker: string, moment: number): ExchangeSession | null {
  const place = COMMODITY_TICKERS.has(ticker)
    ? COMMODITY_HOURS
    : hoursByExchange.get(ticker.slice(0, ticker.indexOf(':')));
  if (!place) return null;
  const known = cachedSessions.get(place) ?? new Map<number, ExchangeSession>();
  cachedSessions.set(place, known);
  const session = known.get(moment) ?? findSession(place, moment);
  if (known.size > MAX_CACHED_SESSIONS) known.clear();
  known.set(moment, session);
  return session;
}

/**
 * Whether the instrument's exchange is open, apart from holidays that the app doesn't know. False when the trading
 * hours aren't known.
 */
export function isExchangeOpen(ticker: string, moment: number): boolean {
  return (
    findLastStartedTradingSession(ticker, moment)?.hours.some(([from, to]) => from < moment && moment < to) ?? false
  );
}

/** Whether the instrument may be traded now. When the trading hours aren't known, this is true on weekdays. */
export function isExchangePossiblyOpen(ticker: string, now: number): boolean {
  const session = findLastStartedTradingSession(ticker, now + 1);
  return session
    ? session.hours.some(([from, to]) => from <= now && now < to)
    : !WEEKEND.includes(new Date(now).getUTCDay());
}

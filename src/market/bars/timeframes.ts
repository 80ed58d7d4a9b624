/**
 * The length of each timeframe's candles and the times at which they begin. Days, weeks, months and years follow UTC,
 * as on most exchanges.
 */
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import type { Timeframe } from '../types';

/** The timeframes whose candles the device's archive stores. Candles of longer timeframes are built from them. */
export type BaseTimeframe = '1m' | '1h' | '1D';

export interface TimeframeSpec {
  /** The length of a candle in milliseconds. For calendar months and years, the length of the longest one. */
  ms: number;
  base: BaseTimeframe | null;
  live?: true;
  cal?: true;
}

export type ChartTimeframe = Exclude<Timeframe, 'M3' | 'Y4'>;
/**
 * The timeframes whose candles every exchange has. One-second candles come from two exchanges only, and candles of
 * months and years are built from daily ones.
 */
export type ExchangeTimeframe = Exclude<ChartTimeframe, '1s' | 'M1' | 'Y1'>;

/** The length of each timeframe's candles, and the stored timeframe from which they are built. */
export const TIMEFRAMES: Readonly<Record<ChartTimeframe, TimeframeSpec>> = {
  '1s': { ms: 1000, base: null, live: true },
  '1m': { ms: MINUTE, base: '1m' },
  '5m': { ms: 5 * MINUTE, base: '1m' },
  '15m': { ms: 15 * MINUTE, base: '1m' },
  '30m': { ms: 30 * MINUTE, base: '1m' },
  '1h': { ms: HOUR, base: '1h' },
  '4h': { ms: 4 * HOUR, base: '1h' },
  '1D': { ms: DAY, base: '1D' },
  '1W': { ms: 7 * DAY, base: '1D' },
  M1: { ms: 31 * DAY, base: '1D', cal: true },
  Y1: { ms: 366 * DAY, base: '1D', cal: true },
};

export const EXCHANGE_TIMEFRAMES = (Object.keys(TIMEFRAMES) as ChartTimeframe[]).filter(
  (timeframe): timeframe is ExchangeTimeframe => !TIMEFRAMES[timeframe].live && !TIMEFRAMES[timeframe].cal,
);

/** The timeframes that charts offer. */
export const CHART_TIMEFRAMES: readonly ChartTimeframe[] = [
  '1s',
  '1m',
  '5m',
  '15m',
  '1h',
  '4h',
  '1D',
  '1W',
  'M1',
  'Y1',
];
/** The timeframes whose candles the device's archive stores. */
export const ARCHIVED_TIMEFRAMES: readonly BaseTimeframe[] = ['1m', '1h', '1D'];
/** How long the archive stores the candles of each base timeframe. */
export const ARCHIVE_DURATIONS: Readonly<Record<BaseTimeframe, number>> = {
  '1m': 7 * DAY,
  '1h': 365 * DAY,
  '1D': 5 * 365 * DAY,
};
/**
 * The earliest time for which monthly and yearly candles are built, and at which a rebalancing simulation can start.
 */
export const EARLIEST_CANDLE_TIME = Date.UTC(2010, 0, 1);

const CALENDAR_MONTHS: Readonly<Partial<Record<Timeframe, number>>> = { M1: 1, M3: 3, Y1: 12, Y4: 48 };
/** The first Monday in Unix time, 1970-01-05. */
const FIRST_MONDAY = 4 * DAY;

function getTimeframeSpec(timeframe: Timeframe): TimeframeSpec | undefined {
  return (TIMEFRAMES as Readonly<Partial<Record<Timeframe, TimeframeSpec>>>)[timeframe];
}

/**
 * Returns the length of a timeframe's candles in milliseconds; one minute for a timeframe that isn't in `TIMEFRAMES`.
 */
export function getTimeframeLengthMs(timeframe: Timeframe): number {
  return getTimeframeSpec(timeframe)?.ms ?? MINUTE;
}

function getMonthStart(monthsSinceYearZero: number): number {
  return Date.UTC(1970, monthsSinceYearZero - 1970 * 12);
}

/** Returns the start of the candle that contains a moment. */
export function getCandleStart(t: number, timeframe: Timeframe): number {
  const months = CALENDAR_MONTHS[timeframe];
  if (months) {
    const date = new Date(t);
    const month = date.getUTCFullYear() * 12 + date.getUTCMonth();
    return getMonthStart(month - (month % months));
  }
  const ms = getTimeframeSpec(timeframe)?.ms;
  if (!ms) return t;
  const origin = timeframe === '1W' ? FIRST_MONDAY : 0;
  return Math.floor((t - origin) / ms) * ms + origin;
}

/** Returns the end of the candle that starts at `start`. The next candle starts there. */
export function getCandleEnd(start: number, timeframe: Timeframe): number {
  const months = CALENDAR_MONTHS[timeframe];
  if (!months) return start + getTimeframeLengthMs(timeframe);
  const date = new Date(start);
  return getMonthStart(date.getUTCFullYear() * 12 + date.getUTCMonth() + months);
}

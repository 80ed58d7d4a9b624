/** The trading hours of shares, indices and currencies. Between two sessions the price doesn't change. */
import { DAY, HOUR, MINUTE } from '../../src/foundation/time/durations';
import { type HolidayCalendar, EXCHANGE_HOLIDAYS, EARLY_CLOSE_DAYS } from './holidays';

/**
 * A Sunday of a year: the month, from 0 for January, and the Sunday's number in the month, from 1. Number 0 is the
 * month's last Sunday.
 */
type Sunday = readonly [month: number, which: number];

/**
 * When a market opens (`from`) and closes (`to`), in minutes after midnight (UTC). The market is open only from Monday
 * to Friday, unless `always` or `weekends` is set.
 */
export interface TradingHours {
  from: number;
  to: number;
  always?: true;
  /**
   * The market's daylight saving time, from the first of these Sundays to the second. Trading then begins and ends an
   * hour earlier in UTC.
   */
  summer?: readonly [Sunday, Sunday];
  rests?: HolidayCalendar;
  /** Days on which trading ends three hours earlier. */
  short?: HolidayCalendar;
  /** The trading hours on Saturdays and Sundays, which count as part of the next weekday's session. */
  weekends?: { from: number; to: number };
}

const EARLY_CLOSE_MS = 3 * HOUR;

export const TRADING_HOURS = {
  usa: {
    from: 14 * 60 + 30,
    to: 21 * 60,
    summer: [
      [2, 2],
      [10, 1],
    ],
    rests: EXCHANGE_HOLIDAYS.newYork,
    short: EARLY_CLOSE_DAYS.newYork,
  },
  russia: {
    from: 3 * 60 + 50,
    to: 20 * 60 + 50,
    weekends: { from: 6 * 60 + 50, to: 16 * 60 },
    rests: EXCHANGE_HOLIDAYS.moscow,
  },
  europe: {
    from: 8 * 60,
    to: 16 * 60 + 30,
    summer: [
      [2, 0],
      [9, 0],
    ],
    rests: EXCHANGE_HOLIDAYS.london,
    short: EARLY_CLOSE_DAYS.london,
  },
  japan: { from: 0, to: 6 * 60 },
  china: { from: 90, to: 8 * 60 },
  weekdays: { from: 0, to: 24 * 60 },
  always: { from: 0, to: 24 * 60, always: true },
} as const satisfies Record<string, TradingHours>;

export interface TradingSession {
  start: number;
  end: number;
}

function findSunday(year: number, [month, which]: Sunday): number {
  const first = Date.UTC(year, which === 0 ? month + 1 : month, 1);
  const weekday = new Date(first).getUTCDay();
  return first + (((7 - weekday) % 7) + 7 * (which - 1)) * DAY;
}

function isSummer(day: number, [begins, ends]: NonNullable<TradingHours['summer']>): boolean {
  const year = new Date(day).getUTCFullYear();
  return day >= findSunday(year, begins) && day < findSunday(year, ends);
}

const isWeekend = (day: number): boolean => [0, 6].includes(new Date(day).getUTCDay());

function getSessionOfDay(
  day: number,
  { from, to, always, summer, rests, short, weekends }: TradingHours,
): TradingSession | null {
  const name = new Date(day).toISOString().slice(0, 10);
  if (rests?.(name)) return null;
  if (!always && isWeekend(day))
    return weekends ? { start: day + weekends.from * MINUTE, end: day + weekends.to * MINUTE } : null;
  const early = summer && isSummer(day, summer) ? HOUR : 0;
  return { start: day + from * MINUTE - early, end: day + to * MINUTE - early - (short?.(name) ? EARLY_CLOSE_MS : 0) };
}

/** The sessions that begin between `from` (inclusive) and `to` (exclusive). */
export function listTradingSessionsStartingBetween(hours: TradingHours, from: number, to: number): TradingSession[] {
  const found: TradingSession[] = [];
  for (let day = Math.floor(from / DAY) * DAY; day < to; day += DAY) {
    const session = getSessionOfDay(day, hours);
    if (session && session.start >= from && session.start < to) found.push(session);
  }
  return found;
}

/** Merges weekend sessions with the session that follows them. */
function mergeWeekendSessions(found: readonly TradingSession[]): TradingSession[] {
  const whole: TradingSession[] = [];
  for (const { start, end } of found) {
    const before = whole.at(-1);
    if (before && isWeekend(before.end)) before.end = end;
    else whole.push({ start, end });
  }
  return whole;
}

/** The current session, or the latest one if the market is closed, and the session before it. */
export function getLatestTradingSessions(
  hours: TradingHours,
  now: number,
): { last: TradingSession; before: TradingSession } {
  const begun = listTradingSessionsStartingBetween(hours, Math.floor(now / DAY) * DAY - 14 * DAY, now);
  const [before, last] = (hours.weekends ? mergeWeekendSessions(begun) : begun).slice(-2);
  if (!before || !last) throw new Error('Two weeks without two sessions');
  return { last, before };
}

/** When shares, indices and currencies trade. Between two sessions their price stands still. */
import { DAY, HOUR, MINUTE } from '../../src/foundation/time/durations';
import { type Calendar, RESTS, SHORT } from './calendars';

/** The month from 0 on, and which of its Sundays; 0 is the last. */
type Sunday = readonly [month: number, which: number];

/** Minutes after midnight, UTC, Monday to Friday unless it never rests. */
export interface Hours {
  from: number;
  to: number;
  always?: true;
  /** An hour earlier from the first of these days up to the second. */
  summer?: readonly [Sunday, Sunday];
  rests?: Calendar;
  /** Days on which it closes hours earlier. */
  short?: Calendar;
}

const EARLIER = 3 * HOUR;

export const HOURS = {
  usa: {
    from: 14 * 60 + 30,
    to: 21 * 60,
    summer: [
      [2, 2],
      [10, 1],
    ],
    rests: RESTS.newYork,
    short: SHORT.newYork,
  },
  russia: {
    from: 7 * 60,
    to: 15 * 60 + 40,
    rests: RESTS.moscow,
  },
  europe: {
    from: 8 * 60,
    to: 16 * 60 + 30,
    summer: [
      [2, 0],
      [9, 0],
    ],
    rests: RESTS.london,
    short: SHORT.london,
  },
  japan: { from: 0, to: 6 * 60 },
  china: { from: 90, to: 8 * 60 },
  weekdays: { from: 0, to: 24 * 60 },
  always: { from: 0, to: 24 * 60, always: true },
} as const satisfies Record<string, Hours>;

export interface Session {
  start: number;
  end: number;
}

function sundayOf(year: number, [month, which]: Sunday): number {
  const first = Date.UTC(year, which === 0 ? month + 1 : month, 1);
  const weekday = new Date(first).getUTCDay();
  return first + (((7 - weekday) % 7) + 7 * (which - 1)) * DAY;
}

function isSummer(day: number, [begins, ends]: NonNullable<Hours['summer']>): boolean {
  const year = new Date(day).getUTCFullYear();
  return day >= sundayOf(year, begins) && day < sundayOf(year, ends);
}

function sessionOf(day: number, { from, to, always, summer, rests, short }: Hours): Session | null {
  const date = new Date(day);
  const name = date.toISOString().slice(0, 10);
  if (!always && ([0, 6].includes(date.getUTCDay()) || rests?.(name))) return null;
  const early = summer && isSummer(day, summer) ? HOUR : 0;
  return { start: day + from * MINUTE - early, end: day + to * MINUTE - early - (short?.(name) ? EARLIER : 0) };
}

/** The sessions that began at or after `from` and before `to`. */
export function sessions(hours: Hours, from: number, to: number): Session[] {
  const found: Session[] = [];
  for (let day = Math.floor(from / DAY) * DAY; day < to; day += DAY) {
    const session = sessionOf(day, hours);
    if (session && session.start >= from && session.start < to) found.push(session);
  }
  return found;
}

/** The session that runs now or ended last, and the one before it. */
export function latestSessions(hours: Hours, now: number): { last: Session; before: Session } {
  const [before, last] = sessions(hours, Math.floor(now / DAY) * DAY - 14 * DAY, now).slice(-2);
  if (!before || !last) throw new Error('Two weeks without two sessions');
  return { last, before };
}

/** When shares, indices and currencies trade. Between two sessions their price stands still. */
import { DAY, HOUR, MINUTE } from '../../src/foundation/time/durations';

/** The month from 0 on, and which of its Sundays; 0 is the last. */
type Sunday = readonly [month: number, which: number];

/** Minutes after midnight, UTC, Monday to Friday unless it never rests. */
export interface Hours {
  from: number;
  to: number;
  always?: true;
  /** An hour earlier from the first of these days up to the second. */
  summer?: readonly [Sunday, Sunday];
  /** "MM-DD" */
  holidays?: readonly string[];
}

const NEW_YEAR = '01-01';
const CHRISTMAS = '12-25';

export const HOURS = {
  usa: {
    from: 14 * 60 + 30,
    to: 21 * 60,
    summer: [
      [2, 2],
      [10, 1],
    ],
    holidays: [NEW_YEAR, '06-19', '07-04', CHRISTMAS],
  },
  russia: {
    from: 7 * 60,
    to: 15 * 60 + 40,
    holidays: [NEW_YEAR, '01-02', '01-07', '05-01', '05-09', '06-12', '11-04'],
  },
  europe: {
    from: 8 * 60,
    to: 16 * 60 + 30,
    summer: [
      [2, 0],
      [9, 0],
    ],
    holidays: [NEW_YEAR, '05-01', CHRISTMAS, '12-26'],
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

function sessionOf(day: number, { from, to, always, summer, holidays }: Hours): Session | null {
  const date = new Date(day);
  const resting = !always && ([0, 6].includes(date.getUTCDay()) || holidays?.includes(date.toISOString().slice(5, 10)));
  if (resting) return null;
  const early = summer && isSummer(day, summer) ? HOUR : 0;
  return { start: day + from * MINUTE - early, end: day + to * MINUTE - early };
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

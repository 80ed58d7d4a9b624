/** When shares, indices and currencies trade. Between two sessions their price stands still. */
import { DAY, MINUTE } from '../../src/foundation/time/durations';

/** Minutes after midnight, UTC, Monday to Friday unless it never rests. */
export interface Hours {
  from: number;
  to: number;
  always?: true;
}

export const HOURS = {
  usa: { from: 14 * 60 + 30, to: 21 * 60 },
  russia: { from: 7 * 60, to: 15 * 60 + 40 },
  europe: { from: 8 * 60, to: 16 * 60 + 30 },
  japan: { from: 0, to: 6 * 60 },
  china: { from: 90, to: 8 * 60 },
  weekdays: { from: 0, to: 24 * 60 },
  always: { from: 0, to: 24 * 60, always: true },
} as const satisfies Record<string, Hours>;

export interface Session {
  start: number;
  end: number;
}

function sessionOf(day: number, { from, to, always }: Hours): Session | null {
  const resting = !always && [0, 6].includes(new Date(day).getUTCDay());
  return resting ? null : { start: day + from * MINUTE, end: day + to * MINUTE };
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
  const [before, last] = sessions(hours, Math.floor(now / DAY) * DAY - 7 * DAY, now).slice(-2);
  if (!before || !last) throw new Error('A week without two sessions');
  return { last, before };
}

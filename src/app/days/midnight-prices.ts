/**
 * What a share cost at the person's own midnight: one answer for closed days, today's change, rows and alerts, the same from the first
 * second on. Mostly its exchange was closed then, and the session before tells it.
 */
import type { Known } from '../../diary/days/known';
import type { Asset, Day, Ms } from '../../diary/types';
import { addDays, dayEndMs, dayNow } from '../../foundation/time/days';
import { DAY, HOUR } from '../../foundation/time/durations';
import { isInOtherUnits } from '../../market/archive/units';
import { firstAt, type StoredRow } from '../../market/bars/rows';
import { candles } from '../../market/candles';
import { isOpenAt, sessionBefore } from '../../market/shares/opening-hours';
import { state } from '../state';
import { lastMidnight } from './day-change';
import { isTooOld, keyOf, toldOf } from './over-midnight';
import { CLOSURE, priceWithin, straight } from './within-session';

/** Some sources tell a price so late. */
const TOLD_LATE = HOUR / 2;

/** Of an exchange's day, or of the last one before. */
function dayUpTo(share: Asset, date: Day): StoredRow | undefined {
  const start = Date.parse(date);
  const days = candles.tail(keyOf(share), '1D');
  const day = days[firstAt(days, start + DAY) - 1];
  return day && day[0] > start - CLOSURE ? day : undefined;
}

/** By the hour in which midnight lay. One that is out of its day's range counts in the units of before a split. */
function byHours(share: Asset, end: Ms, ofDay: StoredRow): number | null {
  const [t = 0, opened = 0, , , closed = 0] = candles.rows(keyOf(share), '1h', end - CLOSURE, end).at(-1) ?? [];
  if (t < ofDay[0] || isInOtherUnits(closed, ofDay[3], ofDay[2])) return null;
  return straight(opened, closed, (end - t) / HOUR);
}

/** By the device's own candles. Until a session has settled, the last price that they know of it stands in. */
function archived(share: Asset, day: Day, end: Ms): Known | null {
  const settled = candles.settledTo(keyOf(share), '1D');
  const session = sessionBefore(share.tv ?? '', end);
  if (!session) {
    // Nobody knows here when that exchange trades: its date has to do.
    const p = settled >= Date.parse(day) && dayUpTo(share, day)?.[4];
    return p ? { p, final: settled >= Date.parse(day) + DAY } : null;
  }
  // What it cost before the session began is another day's.
  if (settled < session.start) return null;
  const ofDay = dayUpTo(share, session.date);
  if (!ofDay) return null;
  const isOver = settled >= session.end + TOLD_LATE;
  const p = priceWithin(ofDay, session, end);
  if (session.end <= end) return { p, final: isOver };
  if (!isOver) return null;
  const hasHours = candles.settledTo(keyOf(share), '1h') >= end + HOUR;
  return { p: byHours(share, end, ofDay) ?? p, final: hasHours && isTooOld(end) };
}

/** By a quote of now, which tells of last midnight alone. */
function quoted(share: Asset, day: Day): number | null {
  const ticker = share.tv ?? '';
  const { p, ch, open, ts = 0, tradedAt = 0 } = state.tvq[ticker] ?? {};
  const midnight = lastMidnight();
  if (!p || ts < midnight || day !== addDays(dayNow(), -1)) return null;
  const session = sessionBefore(ticker, ts);
  const before = ch != null && ch > -1 ? p / (1 + ch) : null;
  if (session && session.start < midnight && session.end > midnight) {
    const [from, part] = [open ?? before, (midnight - session.start) / (Math.min(ts, session.end) - session.start)];
    return from && straight(from, p, part);
  }
  // The last trades of a session are told after its end, and that may be midnight.
  const isOld = tradedAt < Math.max(midnight, session ? session.end + TOLD_LATE : 0);
  return isOld && (!session || session.end <= midnight) ? p : before;
}

/** In the share's own currency and today's units. `learnMidnights` asks for what only a source can tell. */
export function midnightPrice(share: Asset, day: Day): Known | null {
  const end = dayEndMs(day);
  const told = toldOf(share, end);
  if (told) return told;
  const known = archived(share, day, end);
  // The session in which midnight lay tells more than a quote of the next one.
  const isTold = known && (known.final || isOpenAt(share.tv ?? '', end));
  const seen = isTold ? null : quoted(share, day);
  return seen ? { p: seen, final: false } : known;
}

/** How far a share has come today, as a fraction; null until that is known. */
export function shareChange(share: Asset): number | null {
  const { p, ch = null } = state.tvq[share.tv ?? ''] ?? {};
  const before = p ? midnightPrice(share, addDays(dayNow(), -1))?.p : null;
  if (!p || !before) return null;
  // On the morning of a split its exchange alone counts both in new units.
  return isInOtherUnits(p, before) ? ch : p / before - 1;
}

/**
 * What a share cost at the person's own midnight: one answer for closed days, today's change, rows and alerts, the same from the first
 * second on. Mostly its exchange was closed then, and the session before tells it.
 */
import { type KnownPrice, pickBetterPrice } from '../../diary/days/merge-day-records';
import type { Asset, Day, EpochMilliseconds } from '../../diary/types';
import { addDays, dayEndMs, dayNow, dayStartMs } from '../../foundation/time/days';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { isSplitSizedJump } from '../../market/archive/splits';
import { findFirstRowIndex, type StoredRow } from '../../market/bars/candle-rows';
import { candles } from '../../market/candles';
import { getQuoteUnchangedSince } from '../../market/shares/last-trade';
import { isExchangeOpen, findLastSession } from '../../market/shares/opening-hours';
import type { TvQuote } from '../../market/types';
import { state } from '../state';
import { getLastMidnight } from './day-change';
import { isTooOldForMinuteCandles, getShareCandlesKey, getFetchedMidnightPrice } from './fetch-midnight-prices';
import {
  estimatePriceInSession,
  MAX_MARKET_CLOSURE,
  estimatePriceAge,
  estimatePriceFromCandle,
  interpolateLinear,
  type EstimatedPrice,
  subtractTradingTime,
  getElapsedTradingTime,
} from './estimate-session-price';

/** Some sources tell a price so late. */
const TOLD_LATE = HOUR / 2;
/** Meanwhile a close gets better no more often. */
const STEP = 5 * MINUTE;

/** Of which moment a price is that nobody has traded at since. Told later, it is nearer to midnight by a trifle. */
function momentOf(told: EpochMilliseconds, end: EpochMilliseconds): EpochMilliseconds {
  return told < end ? told : end - Math.ceil(Math.max(0, end + TOLD_LATE - told) / STEP);
}

/** Of an exchange's day, or of the last one before. */
function dayUpTo(share: Asset, date: Day): StoredRow | undefined {
  const start = Date.parse(date);
  const days = candles.tail(getShareCandlesKey(share), '1D');
  const day = days[findFirstRowIndex(days, start + DAY) - 1];
  return day && day[0] > start - MAX_MARKET_CLOSURE ? day : undefined;
}

/** By the hour in which midnight lay, or the last one before. One that is out of its day's range counts in the units of before a split. */
function byHours(
  share: Asset,
  end: EpochMilliseconds,
  ofDay: StoredRow,
  since: EpochMilliseconds,
): EstimatedPrice | null {
  const [t = 0, opened = 0, , , closed = 0] =
    candles.rows(getShareCandlesKey(share), '1h', end - MAX_MARKET_CLOSURE, end).at(-1) ?? [];
  if (t < since || isSplitSizedJump(closed, ofDay[3], ofDay[2])) return null;
  return {
    p: interpolateLinear(opened, closed, (end - t) / HOUR),
    at: end - estimatePriceAge(end - t, t + HOUR - end),
  };
}

/** By the device's own candles. Until a session has settled, the last price that they know of it stands in. */
function archived(share: Asset, day: Day, end: EpochMilliseconds): KnownPrice | null {
  const settled = candles.settledTo(getShareCandlesKey(share), '1D');
  const session = findLastSession(share.tv ?? '', end);
  if (!session) {
    // Nobody knows here when that exchange trades: its date has to do.
    const p = settled >= Date.parse(day) && dayUpTo(share, day)?.[4];
    return p ? { p, final: settled >= Date.parse(day) + DAY, at: momentOf(settled, end) } : null;
  }
  // What it cost before the session began is another day's.
  if (settled < session.start) return null;
  const ofDay = dayUpTo(share, session.date);
  if (!ofDay) return null;
  const isOver = settled >= session.end + TOLD_LATE;
  const known = estimatePriceFromCandle(ofDay, session, end);
  if (session.end <= end) return { ...known, final: isOver, at: momentOf(settled, end) };
  if (!isOver) return null;
  const hasHours = candles.settledTo(getShareCandlesKey(share), '1h') >= end + HOUR;
  const hour = byHours(share, end, ofDay, Math.min(ofDay[0], session.start));
  // Nobody tells it better than the last hour where its exchange had shut by then, as at a weekend that is a part of Monday.
  const isLast = isTooOldForMinuteCandles(end) || (hour !== null && !isExchangeOpen(share.tv ?? '', end));
  return { ...(hour ?? known), final: hasHours && isLast };
}

/** By a quote that was told after that midnight. */
function quotedAfter(
  ticker: string,
  { p, ch, open, ts, tradedAt }: TvQuote & { p: number },
  midnight: EpochMilliseconds,
): EstimatedPrice | null {
  // Nobody has traded it since, whatever the calendar says.
  const since = getQuoteUnchangedSince(ticker) ?? ts;
  if (since < midnight) return { p, at: since };
  const [then, now] = [midnight, ts].map((moment) => findLastSession(ticker, moment));
  const before = ch != null && ch > -1 ? p / (1 + ch) : null;
  if (then && now && then.end > midnight) {
    const opened = open ?? before;
    if (now.date === then.date) return opened ? estimatePriceInSession(then, midnight, opened, p, ts) : null;
    // The next session tells only how that one ended.
    const away = getElapsedTradingTime(then, then.end) - getElapsedTradingTime(then, midnight);
    return before ? { p: before, at: subtractTradingTime(then, midnight, away) } : null;
  }
  // The last trades of a session are told after its end, and that may be midnight.
  const isOld = tradedAt < Math.max(midnight, now ? now.end + TOLD_LATE : 0);
  if (isOld && (!now || now.end <= midnight)) return { p, at: momentOf(ts, midnight) };
  return before ? { p: before, at: midnight } : null;
}

/** A quote tells of the midnight that ended its own day, or else of the last one. */
function quoted({ tv = '' }: Asset, day: Day, end: EpochMilliseconds): KnownPrice | null {
  const quote = state.tvq[tv];
  // Each of the thousands of days of a long history is asked about.
  if (!quote?.p || quote.ts - end > 2 * DAY) return null;
  const { p, ts } = quote;
  if (ts < end) return ts < dayStartMs(day) ? null : { p, final: false, at: ts };
  const known = end === getLastMidnight() ? quotedAfter(tv, { ...quote, p }, end) : null;
  return known && { ...known, final: false };
}

/**
 * In the share's own currency and today's units. `fetchMidnightPrices` asks for what only a source can tell. Of what isn't the market's close
 * that counts which was told last.
 */
export function getMidnightPrice(share: Asset, day: Day): KnownPrice | null {
  const end = dayEndMs(day);
  const told = getFetchedMidnightPrice(share, end);
  const known = told?.final ? told : pickBetterPrice(told, archived(share, day, end));
  return known?.final ? known : pickBetterPrice(known, quoted(share, day, end));
}

/** How far a share has come today, as a fraction; null until that is known. */
export function getShareDayChange(share: Asset): number | null {
  const { p, ch = null } = state.tvq[share.tv ?? ''] ?? {};
  const before = p ? getMidnightPrice(share, addDays(dayNow(), -1))?.p : null;
  if (!p || !before) return null;
  // On the morning of a split its exchange alone counts both in new units.
  return isSplitSizedJump(p, before) ? ch : p / before - 1;
}

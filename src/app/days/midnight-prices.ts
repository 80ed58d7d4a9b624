/**
 * What a stock cost at the user's midnight. Closed days, today's change, asset lists and alerts all use this price.
 * Usually the exchange was closed then, and the price is the close of the session before.
 */
import { type KnownPrice, pickMoreReliableClosingPrice } from '../../diary/days/merge-day-records';
import type { Asset, Day, EpochMilliseconds } from '../../diary/types';
import { addDays, getEndOfDay, getToday, getStartOfDay } from '../../foundation/time/days';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { isSplitSizedJump } from '../../market/archive/splits';
import { findFirstRowIndexFrom, type StoredCandleRow } from '../../market/bars/candle-rows';
import { candles } from '../../market/candles';
import { getQuoteUnchangedSince } from '../../market/shares/last-trade';
import { isExchangeOpen, findLastStartedTradingSession } from '../../market/shares/opening-hours';
import type { TradingViewQuote } from '../../market/types';
import { state } from '../state';
import { getLastMidnight } from './day-change';
import { isTooOldFor15MinuteCandles, getStockInstrumentKey, getFetchedMidnightPrice } from './fetch-midnight-prices';
import {
  estimatePriceInSession,
  MAX_MARKET_CLOSURE,
  estimateInterpolatedPriceUncertaintyMs,
  estimatePriceFromCandle,
  interpolateLinear,
  type EstimatedPrice,
  subtractWeightedTradingTime,
  getWeightedElapsedTradingMs,
} from './estimate-session-price';

/** The longest delay with which sources report a price. */
const MAX_REPORT_DELAY = HOUR / 2;
/**
 * Reports that arrive after midnight can still improve a closing price, but at most once in each interval of this
 * length.
 */
const IMPROVEMENT_INTERVAL = 5 * MINUTE;

/**
 * Returns the time by which prices for the end of a day are compared: of several prices that may still change, the one
 * with the latest time is used. For a price reported before `end`, this is the time of the report. For a later report,
 * the time is at most a few milliseconds before `end`, and the later the report, the closer to `end`.
 */
function getEffectiveTime(reportedAt: EpochMilliseconds, end: EpochMilliseconds): EpochMilliseconds {
  return reportedAt < end
    ? reportedAt
    : end - Math.ceil(Math.max(0, end + MAX_REPORT_DELAY - reportedAt) / IMPROVEMENT_INTERVAL);
}

/** The daily candle of a date, else the last one of the ten days before. */
function findDailyCandle(stock: Asset, date: Day): StoredCandleRow | undefined {
  const start = Date.parse(date);
  const days = candles.tail(getStockInstrumentKey(stock), '1D');
  const day = days[findFirstRowIndexFrom(days, start + DAY) - 1];
  return day && day[0] > start - MAX_MARKET_CLOSURE ? day : undefined;
}

/**
 * Estimates a share's price at midnight from the last hourly candle that began before midnight. Returns null if this
 * candle began before `since`. Also returns null if its price is far outside the day's price range, because the candle
 * is then probably not adjusted for a share split yet.
 */
function estimateFromHourlyCandle(
  stock: Asset,
  end: EpochMilliseconds,
  dailyCandle: StoredCandleRow,
  since: EpochMilliseconds,
): EstimatedPrice | null {
  const [t = 0, opened = 0, , , closed = 0] =
    candles.rows(getStockInstrumentKey(stock), '1h', end - MAX_MARKET_CLOSURE, end).at(-1) ?? [];
  if (t < since || isSplitSizedJump(closed, dailyCandle[3], dailyCandle[2])) return null;
  return {
    p: interpolateLinear(opened, closed, (end - t) / HOUR),
    at: end - estimateInterpolatedPriceUncertaintyMs(end - t, t + HOUR - end),
  };
}

/**
 * Returns a stock's price at the time `end`, taken from the candles that are stored on the device. Returns null if
 * these candles don't reach far enough. `final` is false while the price may still change, for example because the last
 * trades are reported late.
 */
function getPriceFromStoredCandles(stock: Asset, day: Day, end: EpochMilliseconds): KnownPrice | null {
  const settled = candles.settledTo(getStockInstrumentKey(stock), '1D');
  const session = findLastStartedTradingSession(stock.tv ?? '', end);
  if (!session) {
    // The exchange's trading hours are unknown, so the daily candle is chosen by its date alone.
    const p = settled >= Date.parse(day) && findDailyCandle(stock, day)?.[4];
    return p ? { p, final: settled >= Date.parse(day) + DAY, at: getEffectiveTime(settled, end) } : null;
  }
  // The stored candles end before this session began, so their last price belongs to an earlier day.
  if (settled < session.start) return null;
  const dailyCandle = findDailyCandle(stock, session.date);
  if (!dailyCandle) return null;
  const isOver = settled >= session.end + MAX_REPORT_DELAY;
  const known = estimatePriceFromCandle(dailyCandle, session, end);
  if (session.end <= end) return { ...known, final: isOver, at: getEffectiveTime(settled, end) };
  if (!isOver) return null;
  const hasHours = candles.settledTo(getStockInstrumentKey(stock), '1h') >= end + HOUR;
  const hour = estimateFromHourlyCandle(stock, end, dailyCandle, Math.min(dailyCandle[0], session.start));
  // The price of the last hourly candle is final if 15-minute candles are no longer available for that time, or if the
  // exchange was closed at midnight. The latter happens at weekends, when the trading belongs to Monday's session.
  const isLast = isTooOldFor15MinuteCandles(end) || (hour !== null && !isExchangeOpen(stock.tv ?? '', end));
  return { ...(hour ?? known), final: hasHours && isLast };
}

/** The price at midnight, calculated from a quote that was received later. */
function getPriceFromLaterQuote(
  ticker: string,
  { p, ch, open, ts, tradedAt }: TradingViewQuote & { p: number },
  midnight: EpochMilliseconds,
): EstimatedPrice | null {
  // If the quote hasn't changed since before midnight, nothing was traded in between, even if the exchange's calendar
  // says that it was open.
  const since = getQuoteUnchangedSince(ticker) ?? ts;
  if (since < midnight) return { p, at: since };
  const [then, now] = [midnight, ts].map((moment) => findLastStartedTradingSession(ticker, moment));
  const before = ch != null && ch > -1 ? p / (1 + ch) : null;
  if (then && now && then.end > midnight) {
    const opened = open ?? before;
    if (now.date === then.date) return opened ? estimatePriceInSession(then, midnight, opened, p, ts) : null;
    // The quote belongs to a later session. Its previous close is the price at the end of the session that was running
    // at midnight, so the time between midnight and this end makes it less exact.
    const away = getWeightedElapsedTradingMs(then, then.end) - getWeightedElapsedTradingMs(then, midnight);
    return before ? { p: before, at: subtractWeightedTradingTime(then, midnight, away) } : null;
  }
  // The last trades of a session may be reported after its end, and even after midnight.
  const isOld = tradedAt < Math.max(midnight, now ? now.end + MAX_REPORT_DELAY : 0);
  if (isOld && (!now || now.end <= midnight)) return { p, at: getEffectiveTime(ts, midnight) };
  return before ? { p: before, at: midnight } : null;
}

/**
 * Returns a share's price at the end of a day from the latest quote, or null if the quote doesn't tell it. A quote from
 * the day itself is used unchanged. A later quote can only tell the price at the last midnight.
 */
function getPriceFromQuote({ tv = '' }: Asset, day: Day, end: EpochMilliseconds): KnownPrice | null {
  const quote = state.tvq[tv];
  // A quote says nothing about days long before it. This check comes first, because a long history has thousands of
  // such days.
  if (!quote?.p || quote.ts - end > 2 * DAY) return null;
  const { p, ts } = quote;
  if (ts < end) return ts < getStartOfDay(day) ? null : { p, final: false, at: ts };
  const known = end === getLastMidnight() ? getPriceFromLaterQuote(tv, { ...quote, p }, end) : null;
  return known && { ...known, final: false };
}

/**
 * The price at the end of a day, in the stock's own currency and adjusted for later share splits: the market's closing
 * price, or else the price that was reported last. Null if neither is known. Prices that only a data source has must be
 * fetched before with `fetchStockMidnightPrices`.
 */
export function getUnconvertedStockPriceAtDayEnd(stock: Asset, day: Day): KnownPrice | null {
  const end = getEndOfDay(day);
  const fetched = getFetchedMidnightPrice(stock, end);
  const known = fetched?.final
    ? fetched
    : pickMoreReliableClosingPrice(fetched, getPriceFromStoredCandles(stock, day, end));
  return known?.final ? known : pickMoreReliableClosingPrice(known, getPriceFromQuote(stock, day, end));
}

/**
 * How much the stock's price has changed since the user's midnight, for example 0.05 for a rise of 5%; null until it is
 * known.
 */
export function getStockChangeFractionSinceMidnight(stock: Asset): number | null {
  const { p, ch = null } = state.tvq[stock.tv ?? ''] ?? {};
  const midnightPrice = p ? getUnconvertedStockPriceAtDayEnd(stock, addDays(getToday(), -1))?.p : null;
  if (!p || !midnightPrice) return null;
  // Around a share split, one of the two prices may be adjusted for the split and the other not. The change that the
  // exchange reports is used then.
  return isSplitSizedJump(p, midnightPrice) ? ch : p / midnightPrice - 1;
}

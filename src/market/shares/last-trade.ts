/**
 * Finds out when a share was last traded. TradingView's screener returns a price without its time, so the time is taken
 * from changes of the price.
 */
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { isExchangePossiblyOpen } from './opening-hours';
import type { StoredQuote } from '../types';

/**
 * If a share's price changes between two requests that are at most this far apart, the app assumes that the share was
 * traded between them. Quotes are requested twice a minute, or about every two minutes while the app is in the
 * background.
 */
const MAX_REQUEST_PAUSE = 3 * MINUTE;
/** If a share's price hasn't changed for this long, the app no longer assumes that the share is being traded. */
const MAX_TIME_WITHOUT_CHANGE = 10 * MINUTE;

interface ObservedQuote {
  values: string;
  requestedAt: number;
  /** When the quote's current values were first received. */
  unchangedSince: number;
  tradedAt: number;
  /**
   * When the quote's values last changed from one response to the next. Changes between responses that are more than a
   * few minutes apart don't count. 0 if there was no such change yet.
   */
  changedAt: number;
  /**
   * When the quote's values last changed for the second time within a few minutes. A single change doesn't prove that
   * the share is being traded now, because one outdated response may follow another.
   */
  changedTwiceAt: number;
}

const observedQuotes = new Map<string, ObservedQuote>();

/**
 * Infers when a ticker was last traded, from the changes of its quote and from the exchange's opening hours. Returns
 * the time at which the app received the changed quote, or 0 if the price may be from another day. `quoteValues` are
 * the values that a trade can change, such as the price and the day's high.
 */
export function recordQuoteAndInferTradeTime(ticker: string, quoteValues: readonly unknown[]): number {
  const now = Date.now();
  const text = String(quoteValues);
  const before = observedQuotes.get(ticker);
  const changed = before?.values !== text;
  // Outside the exchange's opening hours, a changed price shows a new trade only if the previous request was recent.
  // After a first response or a long pause, the price may be the last close.
  const watched = before && !isOlderThan(before.requestedAt, MAX_REQUEST_PAUSE);
  const traded = !changed ? before.tradedAt : watched || isExchangePossiblyOpen(ticker, now) ? now : 0;
  const moves = changed && watched;
  observedQuotes.set(ticker, {
    values: text,
    requestedAt: now,
    unchangedSince: changed ? now : before.unchangedSince,
    tradedAt: traded,
    changedAt: moves ? now : (before?.changedAt ?? 0),
    changedTwiceAt: moves && !isOlderThan(before.changedAt, MAX_REQUEST_PAUSE) ? now : (before?.changedTwiceAt ?? 0),
  });
  return traded;
}

/**
 * Returns since when a ticker's quote has been unchanged, or undefined if no quote is known. If a quote received today
 * has been unchanged since before midnight, nothing has been traded today, even on a holiday that the app doesn't know.
 */
export const getQuoteUnchangedSince = (ticker: string): number | undefined =>
  observedQuotes.get(ticker)?.unchangedSince;

/** Restores what is known about the last trades from the quotes that were stored before the app started. */
export function restoreLastTradeTimes(storedQuotes: Readonly<Record<string, StoredQuote | undefined>>): void {
  for (const [ticker, quote] of Object.entries(storedQuotes)) {
    if (!quote?.since || observedQuotes.has(ticker)) continue;
    const { p, hi, lo, ts, since } = quote;
    const traded = isExchangePossiblyOpen(ticker, since) ? since : 0;
    observedQuotes.set(ticker, {
      values: String([p, hi, lo]),
      requestedAt: ts,
      unchangedSince: since,
      tradedAt: traded,
      changedAt: 0,
      changedTwiceAt: 0,
    });
  }
}

/**
 * Whether the price has changed repeatedly within the last minutes. Otherwise the source may still be returning
 * yesterday's price.
 */
export const isPriceMoving = (ticker: string): boolean =>
  !isOlderThan(observedQuotes.get(ticker)?.changedTwiceAt, MAX_TIME_WITHOUT_CHANGE);

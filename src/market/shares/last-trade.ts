/**
 * Finds out when a share was last traded. TradingView's screener returns a price without its time, so the time is taken
 * from changes of the price.
 */
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { isExchangePossiblyOpen } from './opening-hours';
import type { LastQuote } from '../types';

/** A quote counts as watched while the requests for it are no further apart than this. They are sent twice a minute. */
const WATCHED = 3 * MINUTE;
/** A price that is traded all the time changes at least this often. */
const MOVES = 10 * MINUTE;

interface Seen {
  told: string;
  asked: number;
  /** When these values were first received. */
  since: number;
  traded: number;
  /**
   * When the values last changed between two requests, and when they last did so twice in a row. A single change
   * doesn't prove current trading, because one outdated response may follow another.
   */
  changed: number;
  moved: number;
}

const seen = new Map<string, Seen>();

/**
 * Stores a quote's values and returns the time of its last trade. `quoteValues` are the values that any trade may
 * change. Returns 0 when the price may be from another day.
 */
export function updateLastTradeTime(ticker: string, quoteValues: readonly unknown[]): number {
  const now = Date.now();
  const text = String(quoteValues);
  const before = seen.get(ticker);
  const changed = before?.told !== text;
  // The first response doesn't show whether the price is current or the last close.
  const watched = before && !isOlderThan(before.asked, WATCHED);
  const traded = !changed ? before.traded : watched || isExchangePossiblyOpen(ticker, now) ? now : 0;
  const moves = changed && watched;
  seen.set(ticker, {
    told: text,
    asked: now,
    since: changed ? now : before.since,
    traded,
    changed: moves ? now : (before?.changed ?? 0),
    moved: moves && !isOlderThan(before.changed, WATCHED) ? now : (before?.moved ?? 0),
  });
  return traded;
}

/**
 * Returns since when a ticker's quote has been unchanged. On a holiday that the app doesn't know, this is the evening
 * before.
 */
export const getQuoteUnchangedSince = (ticker: string): number | undefined => seen.get(ticker)?.since;

/** Restores the quotes that were stored before the app started. */
export function restoreLastQuotes(last: Readonly<Record<string, LastQuote | undefined>>): void {
  for (const [ticker, quote] of Object.entries(last)) {
    if (!quote?.since || seen.has(ticker)) continue;
    const { p, hi, lo, ts, since } = quote;
    const traded = isExchangePossiblyOpen(ticker, since) ? since : 0;
    seen.set(ticker, { told: String([p, hi, lo]), asked: ts, since, traded, changed: 0, moved: 0 });
  }
}

/**
 * Whether the price has changed repeatedly within the last minutes. Otherwise the source may still be returning
 * yesterday's price.
 */
export const isPriceMoving = (ticker: string): boolean => !isOlderThan(seen.get(ticker)?.moved, MOVES);

/** The screener says what a price is, not when it was made. That shows when it changes. */
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { isExchangePossiblyOpen } from './opening-hours';
import type { LastQuote } from '../types';

/** Quotes come twice a minute while the app is watched. */
const WATCHED = 3 * MINUTE;
/** What is traded all the time costs something else after so long. */
const MOVES = 10 * MINUTE;

interface Seen {
  told: string;
  asked: number;
  /** When it was first told so. */
  since: number;
  traded: number;
  /** When it changed before one's eyes, and when it did so twice in a row: after one answer of long ago there may come another. */
  changed: number;
  moved: number;
}

const seen = new Map<string, Seen>();

/** `told`: what every trade may change. 0 when the price may be that of another day. */
export function updateLastTradeTime(ticker: string, told: readonly unknown[]): number {
  const now = Date.now();
  const text = String(told);
  const before = seen.get(ticker);
  const changed = before?.told !== text;
  // A first look can't tell the last close from a price of now.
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

/** Since when a ticker has been quoted as it is now: on a holiday that no calendar here knows that is the evening before. */
export const getQuoteUnchangedSince = (ticker: string): number | undefined => seen.get(ticker)?.since;

/** What was told before the app began. */
export function restoreLastQuotes(last: Readonly<Record<string, LastQuote | undefined>>): void {
  for (const [ticker, quote] of Object.entries(last)) {
    if (!quote?.since || seen.has(ticker)) continue;
    const { p, hi, lo, ts, since } = quote;
    const traded = isExchangePossiblyOpen(ticker, since) ? since : 0;
    seen.set(ticker, { told: String([p, hi, lo]), asked: ts, since, traded, changed: 0, moved: 0 });
  }
}

/** Whether its price is seen to change. A source that goes on telling yesterday's shows that nowhere else. */
export const isPriceMoving = (ticker: string): boolean => !isOlderThan(seen.get(ticker)?.moved, MOVES);

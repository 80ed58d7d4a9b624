/** The screener says what a price is, not when it was made. That shows when it changes. */
import { longAgo } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { mayBeOpen } from './opening-hours';

/** Quotes come twice a minute while the app is watched. */
const WATCHED = 3 * MINUTE;

const seen = new Map<string, { told: string; asked: number; traded: number }>();

/** `told`: what every trade may change. 0 when the price may be that of another day. */
export function lastTrade(ticker: string, told: readonly unknown[]): number {
  const now = Date.now();
  const text = String(told);
  const before = seen.get(ticker);
  const changed = before?.told !== text;
  // A first look can't tell the last close from a price of now.
  const watched = before && !longAgo(before.asked, WATCHED);
  const traded = !changed ? before.traded : watched || mayBeOpen(ticker, now) ? now : 0;
  seen.set(ticker, { told: text, asked: now, traded });
  return traded;
}

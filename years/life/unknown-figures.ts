/**
 * Decides which figures the app may lack for now. A day after a figure was first missing, the app must have it if every
 * data source is available. Only midnight prices of Moscow's shares may stay unknown.
 */
import { TRADING_HOURS, listTradingSessionsStartingBetween } from '../../server/simulated/trading-hours';
import { dayAfter, dayOf, endOf } from '../reference/days';
import { LISTED_ASSETS } from '../world/listed-assets';

const DAY_MS = 86_400_000;

/**
 * Returns whether a share of Moscow's exchange may be traded at the midnight that ends this day. Its price at such a
 * midnight is hard to find: browsers can't fetch candles of these shares, and quotes have only the open and the close
 * of a session. Saturdays and Sundays always count, since trading at a weekend belongs to Monday's session.
 */
export function isMidnightWithinSession(asset: string, day: string): boolean {
  if (!LISTED_ASSETS[asset]?.tv.startsWith('MOEX')) return false;
  const end = endOf(day);
  const isTraded = listTradingSessionsStartingBetween(TRADING_HOURS.russia, end - DAY_MS, end).some(
    (session) => session.end > end,
  );
  return isTraded || [0, 6].includes(new Date(day).getUTCDay());
}

export class UnknownFigures {
  private readonly since = new Map<string, number>();
  /** The simulated time at which the app's figures are compared with the reference. */
  now = 0;
  /** Whether every data source was available since the visit began. */
  hasEverySourceAnswered = true;
  /** The key of the portfolio whose figures are being compared with the reference. */
  portfolio = '';

  /**
   * The midnight prices of Moscow's shares that the app could take from the next day's quotes. Each is named by its
   * asset, day and portfolio.
   */
  private readonly knownMidnightPrices = new Set<string>();

  /**
   * Returns whether the app may lack a Moscow share's price at the end of this day. The app can know the price only if
   * it was open on the next day with every data source available, and if the share wasn't traded at midnight.
   */
  isMidnightPriceUnknown(asset: string, day: string): boolean {
    if (!LISTED_ASSETS[asset]?.tv.startsWith('MOEX')) return false;
    const name = `${asset} ${day} ${this.portfolio}`;
    if (dayAfter(day) === dayOf(this.now)) {
      // If the user flies west on the next day, the midnight moves to a later moment, at which the share may be traded.
      // An earlier result is then no longer right.
      if (isMidnightWithinSession(asset, day)) this.knownMidnightPrices.delete(name);
      else if (this.hasEverySourceAnswered) this.knownMidnightPrices.add(name);
    }
    return !this.knownMidnightPrices.has(name);
  }

  canBeUnknown(what: string): boolean {
    const key = `${what} ${this.portfolio}`;
    const first = this.since.get(key) ?? this.now;
    this.since.set(key, first);
    return !this.hasEverySourceAnswered || this.now - first < DAY_MS;
  }
}

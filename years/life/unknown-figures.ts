/** Figures that the app may lack for a while. A day later, with every data source available, the app must have them. */
import { TRADING_HOURS, listTradingSessionsStartingBetween } from '../../server/simulated/trading-hours';
import { dayAfter, dayOf, endOf } from '../reference/days';
import { LISTED_ASSETS } from '../world/listed-assets';

const DAY_MS = 86_400_000;

/**
 * Whether a share of Moscow's exchange is traded at the end of this day. Its price at that midnight is hard to find:
 * browsers can't fetch candles of these shares, and quotes have only the open and the close of a session.
 * Trading at a weekend belongs to Monday's session.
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
  /** The time of the current visit. */
  now = 0;
  /** Whether every data source was available since the visit began. */
  hasEverySourceAnswered = true;
  /** The portfolio that is being compared. */
  portfolio = '';

  /** The midnight prices of Moscow's shares that the app could take from the next day's quotes. */
  private readonly knownMidnightPrices = new Set<string>();

  /** Whether the app can't know a share's midnight price, because it wasn't opened on the next day. */
  isMidnightPriceUnknown(asset: string, day: string): boolean {
    if (!LISTED_ASSETS[asset]?.tv.startsWith('MOEX')) return false;
    const name = `${asset} ${day} ${this.portfolio}`;
    if (dayAfter(day) === dayOf(this.now)) {
      // After a flight west on that day the midnight is another one.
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

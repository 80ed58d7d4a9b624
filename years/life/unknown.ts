/** Figures that the app may lack for a while. A day later, with every data source available, the app must have them. */
import { TRADING_HOURS, sessions } from '../../server/simulated/trading-hours';
import { dayAfter, dayOf, endOf } from '../truth/days';
import { SHARES } from '../world/shares';

const DAY = 86_400_000;

/**
 * Whether a share of Moscow's exchange is traded at the end of this day. Its price at that midnight is hard to find:
 * browsers can't fetch candles of these shares, and quotes have only the open and the close of a session.
 * Trading at a weekend belongs to Monday's session.
 */
export function isWithinSession(asset: string, day: string): boolean {
  if (!SHARES[asset]?.tv.startsWith('MOEX')) return false;
  const end = endOf(day);
  const isTraded = sessions(TRADING_HOURS.russia, end - DAY, end).some((session) => session.end > end);
  return isTraded || [0, 6].includes(new Date(day).getUTCDay());
}

export class UnknownFigures {
  private readonly since = new Map<string, number>();
  /** The time of the current visit. */
  now = 0;
  /** Whether every data source was available since the visit began. */
  answered = true;
  /** The portfolio that is being compared. */
  of = '';

  /** The midnight prices of Moscow's shares that the app could take from the next day's quotes. */
  private readonly told = new Set<string>();

  /** Whether the app can't know a share's midnight price, because it wasn't opened on the next day. */
  isUntold(asset: string, day: string): boolean {
    if (!SHARES[asset]?.tv.startsWith('MOEX')) return false;
    const name = `${asset} ${day} ${this.of}`;
    if (dayAfter(day) === dayOf(this.now)) {
      // After a flight west on that day the midnight is another one.
      if (isWithinSession(asset, day)) this.told.delete(name);
      else if (this.answered) this.told.add(name);
    }
    return !this.told.has(name);
  }

  mayBe(what: string): boolean {
    const key = `${what} ${this.of}`;
    const first = this.since.get(key) ?? this.now;
    this.since.set(key, first);
    return !this.answered || this.now - first < DAY;
  }
}

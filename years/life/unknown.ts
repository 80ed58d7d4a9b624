/** What the app may say that it doesn't know yet: a day later, with every source answering, it has to. */
import { TRADING_HOURS, sessions } from '../../server/simulated/trading-hours';
import { dayAfter, dayOf, endOf } from '../truth/days';
import { SHARES } from '../world/shares';

const DAY = 86_400_000;

/**
 * No browser has the candles of Moscow's shares, and quotes tell only how a session began and ended: not what they cost at a midnight
 * within it. What is traded at a weekend is a part of Monday.
 */
export function isWithinSession(asset: string, day: string): boolean {
  if (!SHARES[asset]?.tv.startsWith('MOEX')) return false;
  const end = endOf(day);
  const isTraded = sessions(TRADING_HOURS.russia, end - DAY, end).some((session) => session.end > end);
  return isTraded || [0, 6].includes(new Date(day).getUTCDay());
}

export class UnknownFigures {
  private readonly since = new Map<string, number>();
  /** The moment of the visit. */
  now = 0;
  /** Every source has answered since the visit began. */
  answered = true;
  /** The portfolio that is looked at. */
  of = '';

  /** What Moscow's shares cost at a midnight, as the quotes of the next day have told it. */
  private readonly told = new Set<string>();

  /** Who doesn't look on the next day never knows. */
  isUntold(asset: string, day: string): boolean {
    if (!SHARES[asset]?.tv.startsWith('MOEX')) return false;
    const name = `${asset} ${day} ${this.of}`;
    if (dayAfter(day) === dayOf(this.now)) {
      // Whoever flies west on that day has another midnight then.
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

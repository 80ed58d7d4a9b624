/** What the app may say that it doesn't know yet: a day later, with every source answering, it has to. */
import { HOURS, sessions } from '../../server/simulated/sessions';
import { dayAfter, dayOf, endOf } from '../truth/days';
import { SHARES } from '../world/shares';

const DAY = 86_400_000;

export class Unknown {
  private readonly since = new Map<string, number>();
  /** The moment of the visit. */
  now = 0;
  /** Every source has answered since the visit began. */
  answered = true;
  /** The portfolio that is looked at. */
  of = '';

  /** What Moscow's shares cost at a midnight, as the quotes of the next day have told it. */
  private readonly told = new Set<string>();

  /** No browser has their candles: who doesn't look on that day never knows, and nobody tells what they cost while they were traded. */
  isUntold(asset: string, day: string): boolean {
    if (!SHARES[asset]?.tv.startsWith('MOEX')) return false;
    const end = endOf(day);
    const isTraded = sessions(HOURS.russia, end - DAY, end).some((session) => session.end > end);
    // What is traded at a weekend is a part of Monday.
    const isWeekend = [0, 6].includes(new Date(day).getUTCDay());
    const name = `${asset} ${day} ${this.of}`;
    if (this.answered && !isTraded && !isWeekend && dayAfter(day) === dayOf(this.now)) this.told.add(name);
    return !this.told.has(name);
  }

  mayBe(what: string): boolean {
    const key = `${what} ${this.of}`;
    const first = this.since.get(key) ?? this.now;
    this.since.set(key, first);
    return !this.answered || this.now - first < DAY;
  }
}

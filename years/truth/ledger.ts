/** What really happened to somebody's money. It adds up, and knows nothing of the app. */
import { daysBetween } from './days';

export interface Entry {
  day: string;
  /** Units that came (above zero) or went, by asset. */
  moves: Readonly<Record<string, number>>;
  /** Dollars that came from outside, or left. */
  money: number;
}

/** How a day ended. */
export interface TrueDay {
  day: string;
  units: Readonly<Record<string, number>>;
  /** Dollars for a unit. */
  prices: Readonly<Record<string, number>>;
  /** In dollars. */
  worth: number;
  /** Dollars brought in on this day. */
  money: number;
  /** For a dollar. */
  roubles: number;
}

export interface Market {
  price(asset: string, day: string): number;
  roubles(day: string): number;
}

export function worthOf(units: TrueDay['units'], prices: TrueDay['prices']): number {
  return Object.entries(units).reduce((sum, [asset, held]) => sum + held * (prices[asset] ?? 0), 0);
}

export class Ledger {
  readonly entries = new Map<string, Entry>();

  first(): string | undefined {
    return [...this.entries.values()].map(({ day }) => day).toSorted()[0];
  }

  /** What is held at the end of a day. */
  unitsOn(day: string): Record<string, number> {
    const units: Record<string, number> = {};
    for (const { day: then, moves } of this.entries.values()) {
      if (then > day) continue;
      for (const [asset, moved] of Object.entries(moves)) units[asset] = (units[asset] ?? 0) + moved;
    }
    return units;
  }

  /** The least that is held on any day from that one on: more of it can't go on that day. */
  leastSince(asset: string, day: string): number {
    const days = [day, ...[...this.entries.values()].map((entry) => entry.day).filter((then) => then > day)];
    return Math.max(0, Math.min(...days.map((then) => this.unitsOn(then)[asset] ?? 0)));
  }

  /** More went than there was, on any day. */
  owes(): boolean {
    const days = new Set([...this.entries.values()].map(({ day }) => day));
    return [...days].some((day) => Object.values(this.unitsOn(day)).some((units) => units < -1e-9));
  }

  /** From the first entry up to a day. */
  days(last: string, market: Market): TrueDay[] {
    const first = this.first();
    return (first === undefined ? [] : daysBetween(first, last)).map((day) => {
      const units = this.unitsOn(day);
      const prices = Object.fromEntries(Object.keys(units).map((asset) => [asset, market.price(asset, day)]));
      return {
        day,
        units,
        prices,
        worth: worthOf(units, prices),
        money: [...this.entries.values()].reduce((sum, entry) => sum + (entry.day === day ? entry.money : 0), 0),
        roubles: market.roubles(day),
      };
    });
  }
}

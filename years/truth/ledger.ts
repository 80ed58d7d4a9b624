/** What really happened to somebody's money. It adds up, and knows nothing of the app. */
import { daysBetween } from './days';
import type { Market } from './market';

type Units = Readonly<Record<string, number>>;

export interface Entry {
  day: string;
  /** Units that came (above zero) or went, by asset. */
  moves: Units;
  /** Dollars that came from outside, or left. */
  money: number;
  /** Units that came from outside, or left, and count for what they were worth at the end of that day. */
  unpriced?: Units;
}

/** How a day ended. */
export interface TrueDay {
  day: string;
  units: Units;
  /** Dollars for a unit: where there are several, each is true. */
  prices: Readonly<Record<string, readonly number[]>>;
  /** Dollars brought in on this day, and what was brought in besides. */
  money: number;
  unpriced: Units;
  /** For a dollar. */
  roubles: readonly number[];
}

function added(all: readonly (Units | undefined)[]): Record<string, number> {
  const sum: Record<string, number> = {};
  for (const units of all)
    for (const [asset, moved] of Object.entries(units ?? {})) sum[asset] = (sum[asset] ?? 0) + moved;
  return sum;
}

export class Ledger {
  constructor(readonly entries = new Map<string, Entry>()) {}

  static sum(ledgers: readonly Ledger[]): Ledger {
    return new Ledger(new Map(ledgers.flatMap(({ entries }) => [...entries])));
  }

  first(): string | undefined {
    return [...this.entries.values()].map(({ day }) => day).toSorted()[0];
  }

  /** What is held at the end of a day. */
  unitsOn(day: string): Record<string, number> {
    return added([...this.entries.values()].map((entry) => (entry.day <= day ? entry.moves : undefined)));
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

  /** Puts another entry in the place of one, or none. Nobody can have owned less than nothing: such a past is refused. */
  takes(id: string, instead: Entry | null): boolean {
    const before = this.entries.get(id);
    if (!before) return false;
    if (instead) this.entries.set(id, instead);
    else this.entries.delete(id);
    if (!this.owes()) return true;
    this.entries.set(id, before);
    return false;
  }

  /** From the first entry up to a day. */
  days(last: string, market: Pick<Market, 'prices' | 'roubles'>): TrueDay[] {
    const first = this.first();
    return (first === undefined ? [] : daysBetween(first, last)).map((day) => {
      // Whoever has travelled west holds today what came on a day that hasn't begun there.
      const isLast = day === last;
      const units = this.unitsOn(isLast ? '9999' : day);
      const entries = [...this.entries.values()].filter((entry) => entry.day === day || (isLast && entry.day > day));
      const unpriced = added(entries.map((entry) => entry.unpriced));
      const assets = [...new Set([...Object.keys(units), ...Object.keys(unpriced)])];
      return {
        day,
        units,
        unpriced,
        prices: Object.fromEntries(assets.map((asset) => [asset, market.prices(asset, day)])),
        money: entries.reduce((sum, entry) => sum + entry.money, 0),
        roubles: market.roubles(day),
      };
    });
  }
}

/**
 * Exchanges that mean another coin by a pair's name. They are known by their prices while the others can be heard, and
 * have no say without them: else the silence of the others would multiply what a coin is worth.
 */
import { areSame } from '../../foundation/lists';
import { meanQuotes, type MeanQuote, type VenuePrice } from './average';

/** By pair. */
type Known = ReadonlyMap<string, readonly string[]>;

export class Strays {
  private known: Map<string, readonly string[]> | undefined;

  /** Without `keeping` they are forgotten with the end of the process. */
  constructor(private readonly keeping?: { load(): Known; save(known: Known): void }) {}

  /** Those that strayed when the pair was last heard at several exchanges. */
  of(pair: string): readonly string[] {
    this.known ??= new Map(this.keeping?.load());
    return this.known.get(pair) ?? [];
  }

  /** Whether an average may stand that these exchanges made. When there were several, it tells anew who strays. */
  trust(pair: string, accepted: readonly string[], excluded: readonly string[]): boolean {
    const before = this.of(pair);
    if (accepted.every((ex) => before.includes(ex))) return false;
    if (accepted.length > 1) {
      const silent = before.filter((ex) => !accepted.includes(ex) && !excluded.includes(ex));
      this.learn(pair, [...silent, ...excluded]);
    }
    return true;
  }

  mean(pair: string, rows: readonly VenuePrice[]): MeanQuote {
    const mean = meanQuotes(rows);
    if (this.trust(pair, mean.venues, mean.excluded)) return mean;
    const strays = this.of(pair);
    const others = meanQuotes(rows.filter(({ ex }) => !strays.includes(ex)));
    const heard = [...mean.venues, ...mean.excluded];
    return { ...others, excluded: heard.filter((ex) => !others.venues.includes(ex)) };
  }

  private learn(pair: string, strays: readonly string[]): void {
    const sorted = strays.toSorted();
    if (areSame(sorted, this.of(pair))) return;
    if (sorted.length > 0) this.known?.set(pair, sorted);
    else this.known?.delete(pair);
    if (this.known) this.keeping?.save(this.known);
  }
}

/**
 * Exchanges that mean another coin by a pair's name. They are known by their prices while the others can be heard, and
 * have no say without them: else the silence of the others would multiply what a coin is worth. Where the only exchanges
 * of a pair disagree nobody knows which one strays, so none of them speaks alone either.
 */
import { areArraysShallowEqual } from '../../foundation/lists';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { meanQuotes, type MeanQuote, type VenuePrice } from './average';

/** By pair. */
type Known = ReadonlyMap<string, readonly string[]>;

/** An exchange is seldom silent for longer: it has closed the pair, and the other one may speak. */
const UNDECIDED_MS = HOUR;

export class OutlierExchanges {
  private known: Map<string, readonly string[]> | undefined;
  /** By pair: those that disagreed when they were last heard together. */
  private readonly undecided = new Map<string, { venues: readonly string[]; at: number }>();

  /** Without `keeping` they are forgotten with the end of the process. */
  constructor(private readonly keeping?: { load(): Known; save(known: Known): void }) {}

  /** Those that have no say alone. */
  of(pair: string): readonly string[] {
    const undecided = this.undecided.get(pair);
    const open = undecided && !isOlderThan(undecided.at, UNDECIDED_MS) ? undecided.venues : [];
    return [...this.strayed(pair), ...open];
  }

  /** Whether an average may stand that these exchanges made. When there were several, it tells anew who strays. */
  acceptAverage(pair: string, accepted: readonly string[], excluded: readonly string[]): boolean {
    const before = this.strayed(pair);
    const doubted = excluded.filter((ex) => !before.includes(ex));
    if (accepted.length === 0 && doubted.length > 1) this.undecided.set(pair, { venues: doubted, at: Date.now() });
    if (accepted.length > 1) this.undecided.delete(pair);
    if (accepted.every((ex) => this.of(pair).includes(ex))) return false;
    if (accepted.length > 1) {
      const silent = before.filter((ex) => !accepted.includes(ex) && !excluded.includes(ex));
      this.learn(pair, [...silent, ...excluded]);
    }
    return true;
  }

  mean(pair: string, rows: readonly VenuePrice[]): MeanQuote {
    const mean = meanQuotes(rows);
    if (this.acceptAverage(pair, mean.venues, mean.excluded)) return mean;
    const strays = this.of(pair);
    const others = meanQuotes(rows.filter(({ ex }) => !strays.includes(ex)));
    const heard = [...mean.venues, ...mean.excluded];
    return { ...others, excluded: heard.filter((ex) => !others.venues.includes(ex)) };
  }

  /** Those that strayed when the pair was last heard at several exchanges. */
  private strayed(pair: string): readonly string[] {
    this.known ??= new Map(this.keeping?.load());
    return this.known.get(pair) ?? [];
  }

  private learn(pair: string, strays: readonly string[]): void {
    const sorted = strays.toSorted();
    if (areArraysShallowEqual(sorted, this.strayed(pair))) return;
    if (sorted.length > 0) this.known?.set(pair, sorted);
    else this.known?.delete(pair);
    if (this.known) this.keeping?.save(this.known);
  }
}

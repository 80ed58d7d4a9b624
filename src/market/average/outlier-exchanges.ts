/**
 * Exchanges that use a pair's name for another coin. Their prices show this while several exchanges respond. When no
 * other exchange responds, their price isn't used, because it may be many times too high or too low. When the only
 * exchanges of a pair disagree, it isn't known which one is the outlier, so none of them is used alone.
 */
import { areArraysShallowEqual } from '../../foundation/lists';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { meanQuotes, type MeanQuote, type VenuePrice } from './average';

/** The outliers of each pair. */
type Known = ReadonlyMap<string, readonly string[]>;

/**
 * An exchange is seldom unreachable for longer than this. Afterwards it has probably closed the pair, and the other one
 * may be used alone.
 */
const UNDECIDED_MS = HOUR;

export class OutlierExchanges {
  private known: Map<string, readonly string[]> | undefined;
  /** The exchanges of a pair whose prices disagreed when they last responded together. */
  private readonly undecided = new Map<string, { venues: readonly string[]; at: number }>();

  /** Without `storage`, the outliers are forgotten when the process ends. */
  constructor(private readonly keeping?: { load(): Known; save(known: Known): void }) {}

  /** Returns the exchanges whose price isn't used when no other exchange confirms it. */
  of(pair: string): readonly string[] {
    const undecided = this.undecided.get(pair);
    const stillDisagreeing = undecided && !isOlderThan(undecided.at, UNDECIDED_MS) ? undecided.venues : [];
    return [...this.strayed(pair), ...stillDisagreeing];
  }

  /**
   * Whether an average made from the `accepted` exchanges may be used. When there are several of them, the pair's
   * outliers are updated.
   */
  acceptAverage(pair: string, accepted: readonly string[], excluded: readonly string[]): boolean {
    const before = this.strayed(pair);
    const newOutliers = excluded.filter((ex) => !before.includes(ex));
    if (accepted.length === 0 && newOutliers.length > 1)
      this.undecided.set(pair, { venues: newOutliers, at: Date.now() });
    if (accepted.length > 1) this.undecided.delete(pair);
    if (accepted.every((ex) => this.of(pair).includes(ex))) return false;
    if (accepted.length > 1) {
      const unreachable = before.filter((ex) => !accepted.includes(ex) && !excluded.includes(ex));
      this.learn(pair, [...unreachable, ...excluded]);
    }
    return true;
  }

  mean(pair: string, rows: readonly VenuePrice[]): MeanQuote {
    const mean = meanQuotes(rows);
    if (this.acceptAverage(pair, mean.venues, mean.excluded)) return mean;
    const outliers = this.of(pair);
    const others = meanQuotes(rows.filter(({ ex }) => !outliers.includes(ex)));
    const answered = [...mean.venues, ...mean.excluded];
    return { ...others, excluded: answered.filter((ex) => !others.venues.includes(ex)) };
  }

  /** Returns the outliers from the last time when several exchanges responded. */
  private strayed(pair: string): readonly string[] {
    this.known ??= new Map(this.keeping?.load());
    return this.known.get(pair) ?? [];
  }

  private learn(pair: string, outliers: readonly string[]): void {
    const sorted = outliers.toSorted();
    if (areArraysShallowEqual(sorted, this.strayed(pair))) return;
    if (sorted.length > 0) this.known?.set(pair, sorted);
    else this.known?.delete(pair);
    if (this.known) this.keeping?.save(this.known);
  }
}

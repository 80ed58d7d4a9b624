/**
 * Some exchanges use a pair's name for another coin, so their price may be many times too high or too low. This file
 * recognises them by comparing prices while several exchanges respond, and remembers them as outliers. Later, when such
 * an exchange is the only one that responds, its price isn't used. If all exchanges of a pair disagree, it isn't known
 * which of them is wrong, so for a while none of them is used alone.
 */
import { areArraysShallowEqual } from '../../foundation/lists';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { averageQuotes, type MeanQuote, type VenuePrice } from './average';

/** The ids of the outlier exchanges by pair. */
type OutliersByPair = ReadonlyMap<string, readonly string[]>;

/**
 * If all exchanges that respond for a pair disagree about its price, it isn't known which one is wrong. For this long,
 * none of them is used alone. If only one still responds after that, the others have probably stopped trading the pair,
 * so its price may be used.
 */
const UNDECIDED_MS = HOUR;

export class OutlierExchanges {
  private outliers: Map<string, readonly string[]> | undefined;
  /**
   * The pairs for which all exchanges disagreed about the price when several of them last responded together. The value
   * contains these exchanges, without the outliers that were already known, and the time of the response.
   */
  private readonly disagreeing = new Map<string, { venues: readonly string[]; at: number }>();

  /** Without `storage`, the outliers are forgotten when the process ends. */
  constructor(private readonly storage?: { load(): OutliersByPair; save(known: OutliersByPair): void }) {}

  /**
   * Returns the exchanges whose price may not be used alone: the pair's known outliers, and exchanges whose prices
   * disagreed within the last hour.
   */
  listUnconfirmed(pair: string): readonly string[] {
    const undecided = this.disagreeing.get(pair);
    const stillDisagreeing = undecided && !isOlderThan(undecided.at, UNDECIDED_MS) ? undecided.venues : [];
    return [...this.listOutliers(pair), ...stillDisagreeing];
  }

  /**
   * Returns whether an average made from the `accepted` exchanges can be used. At least one of them must not be a
   * suspected outlier. If the average can be used and two or more exchanges were accepted, the stored outliers of the
   * pair are updated. If no exchange was accepted, the function remembers which ones disagree.
   */
  acceptAverage(pair: string, accepted: readonly string[], excluded: readonly string[]): boolean {
    const before = this.listOutliers(pair);
    const newOutliers = excluded.filter((ex) => !before.includes(ex));
    if (accepted.length === 0 && newOutliers.length > 1)
      this.disagreeing.set(pair, { venues: newOutliers, at: Date.now() });
    if (accepted.length > 1) this.disagreeing.delete(pair);
    if (accepted.every((ex) => this.listUnconfirmed(pair).includes(ex))) return false;
    if (accepted.length > 1) {
      const unreachable = before.filter((ex) => !accepted.includes(ex) && !excluded.includes(ex));
      this.storeOutliers(pair, [...unreachable, ...excluded]);
    }
    return true;
  }

  averageWithoutOutliers(pair: string, rows: readonly VenuePrice[]): MeanQuote {
    const mean = averageQuotes(rows);
    if (this.acceptAverage(pair, mean.venues, mean.excluded)) return mean;
    const outliers = this.listUnconfirmed(pair);
    const others = averageQuotes(rows.filter(({ ex }) => !outliers.includes(ex)));
    const answered = [...mean.venues, ...mean.excluded];
    return { ...others, excluded: answered.filter((ex) => !others.venues.includes(ex)) };
  }

  /**
   * Returns the known outliers. An exchange that doesn't respond stays in this list until its price can be compared
   * again.
   */
  private listOutliers(pair: string): readonly string[] {
    this.outliers ??= new Map(this.storage?.load());
    return this.outliers.get(pair) ?? [];
  }

  private storeOutliers(pair: string, outliers: readonly string[]): void {
    const sorted = outliers.toSorted();
    if (areArraysShallowEqual(sorted, this.listOutliers(pair))) return;
    if (sorted.length > 0) this.outliers?.set(pair, sorted);
    else this.outliers?.delete(pair);
    if (this.outliers) this.storage?.save(this.outliers);
  }
}

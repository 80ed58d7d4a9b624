/**
 * The reference ledger, which records what a simulated user really did with money and assets. The app's figures are
 * compared with it, so it shares no code with the app.
 */
import { dayAfter, daysBetween } from './days';
import { isCurrency } from '../world/listed-assets';
import type { ReferenceMarket } from './reference-market';

export type UnitsByAsset = Readonly<Record<string, number>>;

/** A change of the units held. Withdrawn units are negative. */
export interface UnitsChange {
  asset: string;
  units: number;
  /** The category of the units; missing for a user without categories. */
  cat?: string;
}

export interface LedgerEntry {
  day: string;
  /** A timestamp that orders the entries of one day. */
  at: number;
  moves: readonly UnitsChange[];
  /** Dollars brought into the portfolio, negative if taken out. */
  money: number;
  /** The national currency that was brought in or taken out, in its own units. `money` is its value in dollars. */
  own?: UnitsChange;
  /**
   * Units that were deposited or withdrawn without a price. Their value is calculated from `prices`, or else from the
   * closing prices of the day. For today, the current prices are used instead of closing prices.
   */
  unpriced?: UnitsByAsset;
  /**
   * Prices in dollars at the time of the entry. They are missing if, for example, the user entered an operation for an
   * earlier day.
   */
  prices?: UnitsByAsset;
  /**
   * The user has corrected the quantity of an asset to this many units. The difference is an inflow if `asMoney` is
   * set, otherwise a gain.
   */
  counted?: UnitsChange & { asMoney?: boolean };
  /**
   * The user has set how many units of some assets a category holds. The category `by` has paid for the difference, at
   * these prices.
   */
  filled?: { cat: string; units: UnitsByAsset; prices: UnitsByAsset; by: string };
  /** A category was deleted. Its holdings, and everything that is entered for it later, belong to `heir`. */
  closed?: { cat: string; heir: string };
  /** A share was split: each became `ratio` shares. */
  split?: { asset: string; ratio: number };
  /**
   * The entry takes effect every `days` days until `last`, like the rewards of a stake. The first time is `days` days
   * after `day`. Each time the entry is larger than the time before by the share `growth`. If the last period is cut
   * short, it counts in proportion to its length.
   */
  every?: { days: number; last: string; growth: number };
}

/** A portfolio's holdings at the end of a day, with the prices, the exchange rates and the inflow of that day. */
export interface ReferenceDay {
  day: string;
  units: UnitsByAsset;
  /** The holdings by category. An empty name stands for holdings without a category. */
  cats: Readonly<Record<string, UnitsByAsset>>;
  /**
   * The right prices of each asset in dollars. There may be several, for example if the user has changed the time zone.
   */
  prices: Readonly<Record<string, readonly number[]>>;
  /** Dollars brought in on this day, less those taken out. Units without a price are in `unpriced` instead. */
  money: number;
  /** The part of `money` that came as national currencies, by code. */
  own: Readonly<Record<string, { units: number; dollars: number }>>;
  unpriced: UnitsByAsset;
  /**
   * Returns the right exchange rates of a currency, in units per dollar. There may be several, for example if two
   * devices received different quotes.
   */
  rates: (code: string) => readonly number[];
}

/** Amounts smaller than this are rounding errors. */
const ROUNDING_REMAINDER = 1e-9;

function addUnits(sum: Record<string, number>, units: UnitsByAsset): void {
  for (const [asset, moved] of Object.entries(units)) sum[asset] = (sum[asset] ?? 0) + moved;
}

/** The holdings of all categories, which change with each entry that is applied. */
class Holdings {
  readonly cats = new Map<string, Record<string, number>>();
  private readonly heirs = new Map<string, string>();

  /**
   * Returns the change for the category that it now belongs to: a deleted category is replaced by the one that got its
   * holdings.
   */
  private moveToHeir = (move: UnitsChange): UnitsChange => {
    const heir = this.heirs.get(move.cat ?? '');
    return heir === undefined ? move : this.moveToHeir({ ...move, cat: heir });
  };

  moveAllToHeirs(moves: readonly UnitsChange[]): readonly UnitsChange[] {
    return this.heirs.size > 0 ? moves.map(this.moveToHeir) : moves;
  }

  fill({ cat, units, prices, by }: NonNullable<LedgerEntry['filled']>): readonly UnitsChange[] {
    const there = this.cats.get(cat) ?? {};
    const moves = Object.entries(units).map(([asset, held]) => ({ asset, cat, units: held - (there[asset] ?? 0) }));
    const cost = moves.reduce((sum, { asset, units: more }) => sum + more * (prices[asset] ?? 0), 0);
    return this.moveAllToHeirs([...moves, { asset: 'USDT', cat: by, units: -cost }]);
  }

  /** Marks a category as deleted, and returns the changes that move all its holdings to the category `heir`. */
  close({ cat, heir }: NonNullable<LedgerEntry['closed']>): UnitsChange[] {
    this.heirs.set(cat, heir);
    return Object.entries(this.cats.get(cat) ?? {}).flatMap(([asset, units]) => [
      { asset, cat, units: -units },
      { asset, cat: heir, units },
    ]);
  }

  apply(entry: LedgerEntry): LedgerEntry {
    for (const { asset, units, cat = '' } of entry.moves) {
      const there = this.cats.get(cat) ?? {};
      this.cats.set(cat, there);
      addUnits(there, { [asset]: units });
    }
    return entry;
  }

  units(asset: string, cat = ''): number {
    return this.cats.get(cat)?.[asset] ?? 0;
  }

  /**
   * Returns a change for each category, which adds the category's units of the asset multiplied by `times`. If each
   * share was split into three, `times` is 2.
   */
  multiply(asset: string, times: number): UnitsChange[] {
    return [...this.cats].map(([cat, units]) => ({ asset, cat, units: (units[asset] ?? 0) * times }));
  }

  sumUnits(): Record<string, number> {
    const sum = {};
    for (const units of this.cats.values()) addUnits(sum, units);
    return sum;
  }

  copy(): ReferenceDay['cats'] {
    return Object.fromEntries([...this.cats].map(([cat, units]) => [cat, { ...units }]));
  }
}

export function scaleEntry(entry: LedgerEntry, factor: number): LedgerEntry {
  const { moves, money, own, unpriced, counted } = entry;
  const times = <One extends UnitsChange>(move: One): One => ({ ...move, units: move.units * factor });
  return {
    ...entry,
    moves: moves.map(times),
    money: money * factor,
    ...(own && { own: times(own) }),
    ...(unpriced && {
      unpriced: Object.fromEntries(Object.entries(unpriced).map(([id, left]) => [id, left * factor])),
    }),
    ...(counted && { counted: times(counted) }),
  };
}

function listRepetitions({ every, ...entry }: LedgerEntry, today: string): LedgerEntry[] {
  if (!every) return [entry];
  const all: LedgerEntry[] = [];
  const last = every.last < today ? every.last : today;
  let share = 1;
  let day = dayAfter(entry.day, every.days);
  for (; day <= last; day = dayAfter(day, every.days)) {
    all.push({ ...scaleEntry(entry, share), day });
    share *= 1 + every.growth;
  }
  const part = 1 - daysBetween(last, day).slice(1).length / every.days;
  if (every.last <= today && part > 0) all.push({ ...scaleEntry(entry, share * part), day: last });
  return all;
}

/**
 * Turns an entry that depends on the current holdings or prices, such as a correction or a split, into plain changes of
 * units and money.
 */
function resolveEntry(
  { counted, prices, split, closed, filled, ...entry }: LedgerEntry,
  holdings: Holdings,
): LedgerEntry {
  if (filled) return { ...entry, moves: holdings.fill(filled) };
  if (closed) return { ...entry, moves: holdings.close(closed) };
  if (split) return { ...entry, moves: holdings.multiply(split.asset, split.ratio - 1) };
  const { asset, cat, asMoney } = counted ?? {};
  const units = counted && counted.units - holdings.units(counted.asset, cat);
  const moves = holdings.moveAllToHeirs(asset && units ? [{ asset, cat, units }] : entry.moves);
  const unpriced = asset && units && asMoney ? { [asset]: units } : entry.unpriced;
  if (!prices || !unpriced) return { ...entry, moves, unpriced };
  const worth = Object.entries(unpriced).reduce((sum, [id, came]) => sum + came * (prices[id] ?? 0), 0);
  const [own] = Object.entries(unpriced).flatMap(([id, came]) => (isCurrency(id) ? { asset: id, units: came } : []));
  return { ...entry, moves, unpriced: {}, money: entry.money + worth, ...(own && { own }) };
}

/** A map that counts its changes, so that a result computed from the map can be reused until the map changes. */
class CountingMap extends Map<string, LedgerEntry> {
  changes = 0;

  override set(id: string, entry: LedgerEntry): this {
    this.changes++;
    return super.set(id, entry);
  }

  override clear(): void {
    this.changes++;
    super.clear();
  }

  override delete(id: string): boolean {
    this.changes++;
    return super.delete(id);
  }
}

function sumCurrencyFlows(entries: readonly LedgerEntry[]): ReferenceDay['own'] {
  const all: Record<string, { units: number; dollars: number }> = {};
  for (const { own, money } of entries) {
    if (!own) continue;
    const { units, dollars } = all[own.asset] ?? { units: 0, dollars: 0 };
    all[own.asset] = { units: units + own.units, dollars: dollars + money };
  }
  return all;
}

export class ReferenceLedger {
  readonly entries: CountingMap;
  /** The result of the last replay, reused until an entry or the day changes. */
  private replayed: { changes: number; today: string; story: readonly LedgerEntry[] } | null = null;

  constructor(
    private readonly today: () => string,
    entries?: ReadonlyMap<string, LedgerEntry>,
  ) {
    this.entries = new CountingMap(entries);
  }

  static combine(ledgers: readonly [ReferenceLedger, ...ReferenceLedger[]]): ReferenceLedger {
    const all = ledgers.flatMap((ledger) => ledger.replay());
    return new ReferenceLedger(ledgers[0].today, new Map(all.map((entry, place) => [String(place), entry])));
  }

  /**
   * Returns all entries in order of time. Repetitions, corrections and splits are turned into plain changes of units
   * and money.
   */
  private replay(): readonly LedgerEntry[] {
    const [{ changes }, today] = [this.entries, this.today()];
    if (this.replayed?.changes === changes && this.replayed.today === today) return this.replayed.story;
    const holdings = new Holdings();
    const story = [...this.entries.values()]
      .flatMap((entry) => listRepetitions(entry, today))
      .toSorted((a, b) => (a.day === b.day ? a.at - b.at : a.day < b.day ? -1 : 1))
      .map((entry) => holdings.apply(resolveEntry(entry, holdings)));
    this.replayed = { changes, today, story };
    return story;
  }

  /**
   * Returns how many units of an asset a category holds at the end of a day. Without `cat`, only units without a
   * category count.
   */
  getUnits(asset: string, day: string, cat?: string): number {
    const holdings = new Holdings();
    for (const entry of this.replay()) if (entry.day <= day) holdings.apply(entry);
    return holdings.units(asset, cat);
  }

  /** Returns how many units of an asset all categories except `cat` hold at the end of a day. */
  getUnitsOutside(asset: string, day: string, cat: string): number {
    const holdings = new Holdings();
    for (const entry of this.replay()) if (entry.day <= day) holdings.apply(entry);
    return (holdings.sumUnits()[asset] ?? 0) - holdings.units(asset, cat);
  }

  /**
   * Returns how many units of an asset can be removed from a category on a day without making a later balance negative.
   */
  getRemovableUnits(asset: string, day: string, cat?: string): number {
    const holdings = new Holdings();
    let least = 0;
    for (const entry of this.replay()) {
      const there = holdings.apply(entry) && holdings.units(asset, cat);
      least = entry.day <= day ? there : Math.min(least, there);
    }
    return Math.max(0, least);
  }

  private hasNegativeUnits(): boolean {
    const holdings = new Holdings();
    return this.replay().some((entry) =>
      holdings.apply(entry).moves.some(({ asset, cat }) => holdings.units(asset, cat) < -ROUNDING_REMAINDER),
    );
  }

  private listLaterFillings({ day }: LedgerEntry): NonNullable<LedgerEntry['filled']>[] {
    return [...this.entries.values()].flatMap((one) => (one.filled && one.day >= day ? one.filled : []));
  }

  /**
   * Returns whether every entry that sets a category's holdings on the same day or later has prices for all assets of
   * this entry. Without these prices, the cost of those holdings can't be calculated again.
   */
  private isPriced(entry: LedgerEntry): boolean {
    return this.listLaterFillings(entry).every(({ prices }) => entry.moves.every(({ asset }) => prices[asset]));
  }

  /**
   * Returns whether the effect of a new entry is clear. The effect is unclear if the holdings of a category were set on
   * the same day or later, and their cost could then no longer be calculated or paid.
   */
  isUnambiguous(entry: LedgerEntry): boolean {
    if (this.listLaterFillings(entry).length === 0) return true;
    if (!this.isPriced(entry)) return false;
    this.entries.set('asked about', entry);
    const owes = this.hasNegativeUnits();
    this.entries.delete('asked about');
    return !owes;
  }

  /**
   * Replaces an entry, or removes it if `replacement` is null. Changes nothing and returns false if there is no entry
   * with this id, if a balance would become negative at any time, or if the effect on holdings that were set later
   * would be unclear.
   */
  tryReplace(id: string, replacement: LedgerEntry | null): boolean {
    const before = this.entries.get(id);
    if (!before) return false;
    if (replacement) this.entries.set(id, replacement);
    else this.entries.delete(id);
    if (!this.hasNegativeUnits() && this.isPriced(before) && (!replacement || this.isPriced(replacement))) return true;
    this.entries.set(id, before);
    return false;
  }

  renameCategory(from: string, to: string): void {
    const named = <One extends UnitsChange>(move: One): One => (move.cat === from ? { ...move, cat: to } : move);
    for (const [id, entry] of this.entries) {
      const { moves, counted, closed, filled } = entry;
      const nameOf = (cat: string): string => (cat === from ? to : cat);
      this.entries.set(id, {
        ...entry,
        moves: moves.map(named),
        ...(counted && { counted: named(counted) }),
        ...(filled && { filled: { ...filled, cat: nameOf(filled.cat), by: nameOf(filled.by) } }),
        ...(closed && { closed: { cat: nameOf(closed.cat), heir: nameOf(closed.heir) } }),
      });
    }
  }

  /**
   * Returns the right holdings, prices and inflow of each day, from the first change of holdings up to the day `last`.
   */
  listDays(last: string, market: Pick<ReferenceMarket, 'prices' | 'rates'>): ReferenceDay[] {
    const story = this.replay();
    const holdings = new Holdings();
    const first = story.find(({ moves }) => moves.length > 0);
    // After a flight west, an entry may lie on a day that hasn't begun in the new time zone. It counts for today.
    const dayOf = (entry: LedgerEntry): string => (entry.day < last ? entry.day : last);
    const days = first ? daysBetween(dayOf(first), last) : [];
    const byDay = new Map(days.map((day) => [day, [] as LedgerEntry[]]));
    for (const entry of story) byDay.get(dayOf(entry))?.push(entry);
    return [...byDay].map(([day, entries]) => {
      const unpriced = {};
      for (const entry of entries) addUnits(unpriced, holdings.apply(entry).unpriced ?? {});
      const units = holdings.sumUnits();
      const assets = [...new Set([...Object.keys(units), ...Object.keys(unpriced)])];
      return {
        day,
        units,
        cats: holdings.copy(),
        unpriced,
        prices: Object.fromEntries(assets.map((asset) => [asset, market.prices(asset, day)])),
        money: entries.reduce((sum, { money }) => sum + money, 0),
        own: sumCurrencyFlows(entries),
        rates: (code) => market.rates(code, day),
      };
    });
  }
}

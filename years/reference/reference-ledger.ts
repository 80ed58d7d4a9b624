/** The reference ledger: what really happened to a user's money. It shares no code with the app. */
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
  /** Orders the entries of one day. */
  at: number;
  moves: readonly UnitsChange[];
  /** Dollars brought into the portfolio, negative if taken out. */
  money: number;
  /** The part of `money` that was a national currency, in its own units. */
  own?: UnitsChange;
  /**
   * Units that were deposited or withdrawn without a price. They count at the price of that moment, or else at the
   * closing price.
   */
  unpriced?: UnitsByAsset;
  /** Prices in dollars at that moment, if the app was open. */
  prices?: UnitsByAsset;
  /**
   * The user has corrected the quantity of an asset to this many units. The difference is an inflow if `asMoney` is
   * set, otherwise a gain.
   */
  counted?: UnitsChange & { asMoney?: boolean };
  /** The user has set all holdings of a category. The category `by` has paid for the difference, at these prices. */
  filled?: { cat: string; units: UnitsByAsset; prices: UnitsByAsset; by: string };
  /** A category was deleted. Its holdings, and everything that is entered for it later, belong to `heir`. */
  closed?: { cat: string; heir: string };
  /** A share was split: each became `ratio` shares. */
  split?: { asset: string; ratio: number };
  /**
   * The entry repeats every `days` days until `last`, each time larger by the share `growth`. The last period pays its
   * part if it ends early.
   */
  every?: { days: number; last: string; growth: number };
}

/** The state at the end of a day. */
export interface ReferenceDay {
  day: string;
  units: UnitsByAsset;
  /** The holdings by category. An empty name stands for holdings without a category. */
  cats: Readonly<Record<string, UnitsByAsset>>;
  /** Prices in dollars. If there are several, each of them is right. */
  prices: Readonly<Record<string, readonly number[]>>;
  /** Dollars brought in on this day. Units without a price are in `unpriced`. */
  money: number;
  /** The part of `money` that came as national currencies, by code. */
  own: Readonly<Record<string, { units: number; dollars: number }>>;
  unpriced: UnitsByAsset;
  /** Units of a currency per dollar. If there are several rates, each of them is right. */
  rates: (code: string) => readonly number[];
}

/** Smaller amounts are rounding errors. */
const ROUNDING_REMAINDER = 1e-9;

function addUnits(sum: Record<string, number>, units: UnitsByAsset): void {
  for (const [asset, moved] of Object.entries(units)) sum[asset] = (sum[asset] ?? 0) + moved;
}

/** The holdings of all categories at one moment. */
class Holdings {
  readonly cats = new Map<string, Record<string, number>>();
  private readonly heirs = new Map<string, string>();

  /** Replaces a deleted category by the one that got its holdings. */
  private moveToHeir = (move: UnitsChange): UnitsChange => {
    const heir = this.heirs.get(move.cat ?? '');
    return heir === undefined ? move : this.moveToHeir({ ...move, cat: heir });
  };

  moveAllToHeirs(moves: readonly UnitsChange[]): readonly UnitsChange[] {
    return this.heirs.size > 0 ? moves.map(this.moveToHeir) : moves;
  }

  fill({ cat, units, prices, by }: NonNullable<LedgerEntry['filled']>): readonly UnitsChange[] {
    const there = this.cats.get(cat) ?? {};
    const moves = Object.keys({ ...there, ...units }).map((asset) => ({
      asset,
      cat,
      units: (units[asset] ?? 0) - (there[asset] ?? 0),
    }));
    const cost = moves.reduce((sum, { asset, units: more }) => sum + more * (prices[asset] ?? 0), 0);
    return this.moveAllToHeirs([...moves, { asset: 'USDT', cat: by, units: -cost }]);
  }

  /** Returns the changes that move all holdings to the heir. */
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

  /** The changes that add `times` the held units of an asset in every category. */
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

/** A map that counts its changes, so that computed results can be reused until the next one. */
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

  /** All entries in their order, with repetitions and corrections resolved. */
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

  /** The units at the end of a day, in one category. */
  getUnits(asset: string, day: string, cat?: string): number {
    const holdings = new Holdings();
    for (const entry of this.replay()) if (entry.day <= day) holdings.apply(entry);
    return holdings.units(asset, cat);
  }

  /** The units at the end of a day, in all other categories. */
  getUnitsOutside(asset: string, day: string, cat: string): number {
    const holdings = new Holdings();
    for (const entry of this.replay()) if (entry.day <= day) holdings.apply(entry);
    return (holdings.sumUnits()[asset] ?? 0) - holdings.units(asset, cat);
  }

  /** The units that can be removed on a day without making a later balance negative. */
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

  /** Whether prices are known of everything that an entry could change in a category whose holdings were set later. */
  private isPriced(entry: LedgerEntry): boolean {
    return this.listLaterFillings(entry).every(({ prices }) => entry.moves.every(({ asset }) => prices[asset]));
  }

  /**
   * Whether the effect of a new entry is clear. It isn't if a category whose holdings were set later could no longer be
   * paid for.
   */
  isUnambiguous(entry: LedgerEntry): boolean {
    if (this.listLaterFillings(entry).length === 0) return true;
    if (!this.isPriced(entry)) return false;
    this.entries.set('asked about', entry);
    const owes = this.hasNegativeUnits();
    this.entries.delete('asked about');
    return !owes;
  }

  /** Replaces or removes an entry. Refuses and returns false if a balance would become negative at any time. */
  tryReplace(id: string, replacement: LedgerEntry | null): boolean {
    const before = this.entries.get(id);
    if (!before) return false;
    if (replacement) this.entries.set(id, replacement);
    else this.entries.delete(id);
    if (!this.hasNegativeUnits() && this.isPriced(before) && (!replacement || this.isPriced(replacement))) return true;
    this.entries.set(id, before);
    return false;
  }

  /** Renames a category in all entries. */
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

  /** All days from the first entry up to `last`. */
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
